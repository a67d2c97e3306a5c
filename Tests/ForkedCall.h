#pragma once

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>

namespace Lumra {

/// A copy of this process that runs the call and ends.
class TForkedCall {
 public:
  explicit TForkedCall(const std::function<void()>& call) : FProcess(fork()) {
    if (FProcess != 0) return;
    try {
      call();
      _exit(0);
    } catch (...) {
      _exit(1);
    }
  }

  /// Whether the call came to its end.
  bool Wait() const {
    int status;
    return waitpid(FProcess, &status, 0) == FProcess && status == 0;
  }
  void Kill() const {
    kill(FProcess, SIGKILL);
    Wait();
  }

 private:
  const pid_t FProcess;
};

}  // namespace Lumra
