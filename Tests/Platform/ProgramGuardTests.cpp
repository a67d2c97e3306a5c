#include <fcntl.h>
#include <signal.h>

#include "Lumra/Platform/Processes.h"
#include "Tests/ForkedCall.h"

namespace Lumra {
namespace {

/// Has an end as soon as no program writes to it any more.
struct TOutputPipe {
  TOutputPipe() {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) return;
    Output = TDescriptor(ends[0]);
    Input = TDescriptor(ends[1]);
  }
  bool HasEnded(int milliseconds = 0) const {
    return WaitForAny({TWaitable(Output.Get())}, milliseconds) == 0;
  }

  TDescriptor Output, Input;
};

/// With programs of its own, which have the pipe too: one that "timeout" puts into a group of its
/// own, and one in another session.
std::shared_ptr<TChildProcess> StartShell(const TOutputPipe& pipe) {
  TCommand command;
  command.Program = u"sh";
  command.Arguments = {u"-c", u"setsid sleep 999 & timeout 999 sleep 999; :"};
  command.Output = pipe.Input.Get();
  return std::make_shared<TChildProcess>(command);
}

TEST(ProgramGuard, EndsWhatAKilledHostWasWaitingFor) {
  TOutputPipe awaited, left;
  const TForkedCall host([&] {
    const auto program = StartShell(left);
    TChildProcess::LeaveRunning(program);
    const auto other = StartShell(awaited);
    const int id = program->GetID();
    write(left.Input.Get(), &id, sizeof id);
    other->GetExitCode();
  });
  left.Input = TDescriptor();
  awaited.Input = TDescriptor();
  int id = 0;
  ASSERT_EQ(read(left.Output.Get(), &id, sizeof id), int(sizeof id));
  host.Kill();
  EXPECT_TRUE(awaited.HasEnded(Forever));
  EXPECT_FALSE(left.HasEnded());
  kill(-id, SIGKILL);
}

}  // namespace
}  // namespace Lumra
