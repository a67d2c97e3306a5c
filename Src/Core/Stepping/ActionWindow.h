#pragma once

#include <condition_variable>
#include <mutex>

#include "Core/Interfaces/Actions.h"

namespace Lumra {

/// Lets other threads call the action at work, and only while it is at work.
class TActionWindow {
 public:
  void Open(const Ref<IKWAction>& action) {
    const std::lock_guard lock(FLock);
    FAction = action;
  }
  /// Waits for the calls that others are making.
  void Close() {
    std::unique_lock lock(FLock);
    FAction = nullptr;
    FIsFree.wait(lock, [&] { return FCalls == 0; });
  }
  /// Does nothing while no action is at work.
  template <class F> void Call(const F& call) {
    Ref<IKWAction> action;
    {
      const std::lock_guard lock(FLock);
      if (!FAction) return;
      action = FAction;
      ++FCalls;
    }
    try {
      call(*action);
    } catch (const std::exception&) {
      // An action cannot refuse to end.
    }
    const std::lock_guard lock(FLock);
    if (--FCalls == 0) FIsFree.notify_all();
  }

 private:
  std::mutex FLock;
  std::condition_variable FIsFree;
  Ref<IKWAction> FAction;
  int FCalls = 0;
};

}  // namespace Lumra
