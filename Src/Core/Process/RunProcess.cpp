#include "Core/Process/RunProcess.h"

#include <sys/mman.h>

#include "Platform/Processes.h"

namespace Lumra {

int RunProcess(const String& program, const String& parameters, bool mustWait,
               const String& startFolder, TStringList* output, TEvent* stop) {
  TCommand command;
  // With quotes of its own it is a command line already.
  const bool needsQuotes =
      program.find(u' ') != program.npos && program.find_first_of(u"\"'") == program.npos;
  command.CommandLine = (needsQuotes ? u'"' + program + u'"' : program) + u' ' + parameters;
  command.Folder = startFolder;
  std::optional<TFileStream> captured;
  if (output && mustWait) {
    captured.emplace(memfd_create("output", MFD_CLOEXEC));
    command.Output = command.Error = captured->GetHandle();
  }

  std::shared_ptr<TChildProcess> child;
  try {
    child = std::make_shared<TChildProcess>(command);
  } catch (const EOSError& error) {
    if (output) output->Add(u"Failed to execute program. Error : " + error.GetMessage());
    return error.GetErrorCode();
  }
  constexpr int Stopped = 999;
  int result = 0;
  if (mustWait) {
    if (stop && WaitForAny({*stop, child->GetEnd()}) == 0) child->Kill(Stopped);
    result = child->GetExitCode();
  }
  TChildProcess::LeaveRunning(child);

  if (captured && result == Stopped) {
    output->Add(u"Process Terminated!");
  } else if (captured) {
    captured->SetPosition(0);
    output->LoadFromStream(*captured);
  }
  return result;
}

}  // namespace Lumra
