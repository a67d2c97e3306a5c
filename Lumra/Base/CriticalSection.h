#pragma once

#include <atomic>
#include <mutex>

namespace Lumra {

/// A lock that its thread may take again.
class TCriticalSection : public std::recursive_mutex {
 public:
  void Acquire() { lock(); }
  void Release() { unlock(); }
};

/// Takes 4 bytes, where std::mutex has 40: for objects of which there are many.
class TSmallLock {
 public:
  void lock() {
    while (FIsTaken.test_and_set()) FIsTaken.wait(true);
  }
  void unlock() {
    FIsTaken.clear();
    FIsTaken.notify_one();
  }

 private:
  std::atomic_flag FIsTaken;
};

}  // namespace Lumra
