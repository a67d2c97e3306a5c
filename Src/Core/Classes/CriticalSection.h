#pragma once

#include <mutex>

namespace Lumra {

/// A lock that its thread may take again.
class TCriticalSection : public std::recursive_mutex {
 public:
  void Acquire() { lock(); }
  void Release() { unlock(); }
};

}  // namespace Lumra
