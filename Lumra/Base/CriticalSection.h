#pragma once

#include <atomic>
#include <mutex>
#include <thread>

namespace Lumra {

/// A lock that its thread may take again.
class TCriticalSection : public std::recursive_mutex {
 public:
  void Acquire() { lock(); }
  void Release() { unlock(); }
};

/// Takes 1 byte, where std::mutex has 40, and half the time: for objects of which there are many.
/// Whoever waits for it stays awake, so nobody may hold it for long.
class TSmallLock {
 public:
  void lock() {
    while (FIsTaken.exchange(true, std::memory_order_acquire)) std::this_thread::yield();
  }
  void unlock() { FIsTaken.store(false, std::memory_order_release); }

 private:
  std::atomic<bool> FIsTaken = false;
};

}  // namespace Lumra
