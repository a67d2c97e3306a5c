#pragma once

#include <signal.h>

#include <cerrno>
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

/// While this lives, who writes in this thread to somebody that has gone gets an error, and no
/// signal that ends the process.
class TNoBrokenPipe {
 public:
  TNoBrokenPipe() {
    sigemptyset(&FSignal);
    sigaddset(&FSignal, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &FSignal, &FFormer);
  }
  TNoBrokenPipe(const TNoBrokenPipe&) = delete;
  ~TNoBrokenPipe() {
    if (sigismember(&FFormer, SIGPIPE)) return;
    constexpr timespec Now{};  // takes the signal that has come meanwhile
    while (sigtimedwait(&FSignal, nullptr, &Now) < 0 && errno == EINTR) {
    }
    pthread_sigmask(SIG_SETMASK, &FFormer, nullptr);
  }

 private:
  sigset_t FSignal, FFormer;
};

}  // namespace Lumra
