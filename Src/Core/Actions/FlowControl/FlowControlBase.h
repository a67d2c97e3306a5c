#pragma once

#include "Core/Actions/Action.h"

namespace Lumra {

/// The base of actions that only steer the run. They have no scripts. One that cannot do its work
/// ends the target at once, past all try blocks, since the target itself is wrong.
class TKWFlowControlAction : public TKWAction {
 public:
  static void Describe(TDescription<TKWFlowControlAction, TKWAction>& info);
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TKWFlowControlAction>(); }

  bool GetCanHaveScripts() const override { return false; }
  bool GetCanIgnoreFailure() const override { return false; }
  bool GetIsErrorFatal() const override { return true; }
};

}  // namespace Lumra
