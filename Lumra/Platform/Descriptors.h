#pragma once

#include <cstddef>
#include <utility>

namespace Lumra {

/// A descriptor of the system, closed with its owner.
class TDescriptor {
 public:
  explicit TDescriptor(int value = -1) : FValue(value) {}
  TDescriptor(TDescriptor&& other) noexcept : FValue(std::exchange(other.FValue, -1)) {}
  TDescriptor& operator=(TDescriptor other) noexcept {
    std::swap(FValue, other.FValue);
    return *this;
  }
  ~TDescriptor();

  explicit operator bool() const { return FValue >= 0; }
  int Get() const { return FValue; }

 private:
  int FValue;
};

/// Before any other, opens those of the three standard streams that this process has begun without.
/// Else what is printed goes to whatever has their numbers.
void OpenStandardStreams();

/// As many at a time as the system lets this process have. Its children get the usual limit.
void RaiseDescriptorLimit();
/// How many can be opened before EOSError is due.
size_t CountFreeDescriptors();
/// Gives a new child the limit that this process had at its start.
void RestoreDescriptorLimit(int processID);

}  // namespace Lumra
