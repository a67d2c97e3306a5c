#pragma once

#include <utility>

namespace Lumra {

/// Runs a function at the end of its scope, whichever way that is left. What the function throws
/// ends the program.
template <class TFunction> class [[nodiscard]] TAtExit {
 public:
  explicit TAtExit(TFunction function) : FFunction(std::move(function)) {}
  TAtExit(const TAtExit&) = delete;
  ~TAtExit() { FFunction(); }

 private:
  const TFunction FFunction;
};

}  // namespace Lumra
