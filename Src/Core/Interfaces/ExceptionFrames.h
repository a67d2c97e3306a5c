#pragma once

#include "Base/Reference.h"

namespace Lumra {

class IKWAction;

enum class TKWExceptionBlockType { ebNone, ebTry, ebCatch, ebFinally };

/// A try block at work: four actions side by side, of which all but the Try may be missing. It
/// knows where the run goes from the part that it is in; none means on to the next frame.
class IKWExceptionFrame : public virtual IInterface {
 public:
  virtual Ref<IKWAction> GetTryAction() const = 0;
  /// Finds the others by it.
  virtual void SetTryAction(const Ref<IKWAction>& action) = 0;
  virtual Ref<IKWAction> GetCatchAction() const = 0;
  virtual Ref<IKWAction> GetFinallyAction() const = 0;
  virtual Ref<IKWAction> GetEndAction() const = 0;

  virtual TKWExceptionBlockType GetCurrentBlock() const = 0;
  /// The action begins its part.
  virtual void StartBlock(const IKWAction& action) = 0;
  virtual Ref<IKWAction> HandleException(const String& errorActionDesc, const String& errors) = 0;
  virtual Ref<IKWAction> HandleStopBuild(bool result) = 0;
  virtual Ref<IKWAction> HandleAction_ExitActionList() = 0;
  /// Whether a failure is left that no Catch has handled.
  virtual bool ExceptionOccurred() const = 0;
  virtual bool GetStopOccurred() const = 0;
};

/// The frames of a target, innermost on top. None when there is none.
class IKWActionExceptionBlockStack : public virtual IInterface {
 public:
  virtual void PushTry(const Ref<IKWAction>& action) = 0;
  virtual Ref<IKWExceptionFrame> Pop() = 0;
  virtual Ref<IKWExceptionFrame> Peek() const = 0;
  virtual int Depth() const = 0;
  virtual void Clear() = 0;
};

}  // namespace Lumra
