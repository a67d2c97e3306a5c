#pragma once

#include <signal.h>

#include <vector>

namespace Lumra {

/// What happens on some signals is the host's to say. Around the start of a library that takes
/// them.
class TKeptSignals {
 public:
  explicit TKeptSignals(const std::vector<int>& signals) {
    for (const int signal : signals) {
      sigaction(signal, nullptr, &FKept.emplace_back(TKept{signal, {}}).Action);
    }
  }
  TKeptSignals(const TKeptSignals&) = delete;
  ~TKeptSignals() {
    for (const TKept& kept : FKept) sigaction(kept.Signal, &kept.Action, nullptr);
  }

 private:
  struct TKept {
    int Signal;
    struct sigaction Action;
  };

  std::vector<TKept> FKept;
};

}  // namespace Lumra
