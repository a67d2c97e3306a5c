#pragma once

#include "Lumra/Base/Reference.h"
#include "Lumra/Base/Threads.h"

namespace Lumra {

class IKWTimeoutTarget : public virtual IInterface {
 public:
  virtual int GetTimeoutMinutes() = 0;
  /// Is called on the thread of the monitor.
  virtual void DoTimeout() = 0;
};

/// Calls an object back once its minutes have passed, unless it is told to end before. The object
/// lives until then.
class TTimeoutMonitorThread {
 public:
  explicit TTimeoutMonitorThread(const Ref<IKWTimeoutTarget>& target);
  ~TTimeoutMonitorThread() { Terminate(); }

  /// Does not wait for a call that is being made.
  void Terminate() { FHasEnded->Set(); }
  void WaitFor() { FThread.Join(); }
  /// What the object threw, once the thread has ended.
  std::exception_ptr GetException() const { return FThread.GetException(); }

 private:
  const std::shared_ptr<TEvent> FHasEnded = std::make_shared<TEvent>(TEvent::Manual);
  TThread FThread;
};

}  // namespace Lumra
