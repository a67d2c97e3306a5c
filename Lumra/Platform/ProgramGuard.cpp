#include "Lumra/Platform/ProgramGuard.h"

#include <fcntl.h>
#include <limits.h>
#include <sys/wait.h>
#include <unistd.h>

#include <map>
#include <mutex>
#include <string>

#include "Lumra/Platform/Descriptors.h"
#include "Lumra/Platform/SpawnSettings.h"

namespace Lumra::ProgramGuard {

/// A shell that goes on behind the back of the one that is started: a host that waits for all its
/// children must not wait for this one. Each line has all programs that are to end, with their
/// marks. What belongs to them is found, and stopped before it is ended, as TChildProcess does it.
static constexpr const char* Script = R"(cd /; exec 3<&0
end() {
  family=' ' marks=
  while [ $# != 0 ]; do family="$family$1 " marks="$marks -e $2"; shift 2; done
  ended=' ' former=
  while [ "$ended" != "$former" ]; do
    former=$ended
    marked=$(grep -lsF $marks /proc/[0-9]*/environ)
    for process in /proc/[0-9]*; do
      id=${process#/proc/}
      case $ended in *" $id "*) continue ;; esac
      read -r status <$process/stat || continue
      set -- ${status##*) }
      case "$family|$marked" in
        *" $2 "*'|'* | *" $4 "*'|'* | *"$process/"*)
          kill -STOP $id
          family="$family$id " ended="$ended$id " ;;
      esac
    done
  done
  kill -KILL $ended
}
{ while read -r now <&3; do last=$now; done
[ -z "$last" ] || end $last; } </dev/null &)";

namespace {

struct TGuard {
  void Tell();
  void Start();

  std::mutex Lock;
  int Owner = 0;                        // the process
  std::map<int, std::string> Programs;  // with their marks
  /// Both ends stay open here: without a reader, a line would end this process.
  TDescriptor Input, Output;
};

}  // namespace

void TGuard::Start() {
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) return;
  TDescriptor input(ends[0]), output(ends[1]);
  fcntl(output.Get(), F_SETFL, O_NONBLOCK);
  TSpawnSettings settings;
  posix_spawn_file_actions_adddup2(&settings.Actions, input.Get(), STDIN_FILENO);
  for (const int stream : {STDOUT_FILENO, STDERR_FILENO}) {
    posix_spawn_file_actions_addopen(&settings.Actions, stream, "/dev/null", O_WRONLY, 0);
  }
  posix_spawn_file_actions_addclosefrom_np(&settings.Actions, 3);
  const char* arguments[] = {"sh", "-c", Script, nullptr};
  char* noVariables[] = {nullptr};
  pid_t id;
  if (posix_spawn(&id, "/bin/sh", &settings.Actions, &settings.Attributes,
                  const_cast<char**>(arguments), noVariables) != 0) {
    return;  // programs run without it too, and the next one tries again
  }
  while (waitpid(id, nullptr, 0) < 0 && errno == EINTR) {
  }
  Input = std::move(input);
  Output = std::move(output);
}

void TGuard::Tell() {
  if (!Output) Start();
  std::string line;
  for (const auto& [id, mark] : Programs) {
    const std::string program = " " + std::to_string(id) + " " + mark;
    // A longer line could arrive in parts, of which one could name another program.
    if (line.size() + program.size() < PIPE_BUF) line += program;
  }
  line += '\n';
  // What a full pipe does not take stands in the next line too.
  [[maybe_unused]] const ssize_t written = write(Output.Get(), line.data(), line.size());
}

static TGuard& Guard() {
  static TGuard& guard = *new TGuard;  // threads may go on after main
  return guard;
}

void Add(int id, const std::string& mark) {
  const std::lock_guard lock(Guard().Lock);
  if (std::exchange(Guard().Owner, getpid()) != getpid()) {  // this process was forked
    Guard().Programs.clear();
    Guard().Output = TDescriptor();
  }
  Guard().Programs.emplace(id, mark);
  Guard().Tell();
}

void Remove(int id) {
  const std::lock_guard lock(Guard().Lock);
  if (Guard().Owner == getpid() && Guard().Programs.erase(id)) Guard().Tell();
}

void Send(int signal) {
  const std::lock_guard lock(Guard().Lock);
  if (Guard().Owner != getpid()) return;
  for (const auto& program : Guard().Programs) kill(-program.first, signal);
}

}  // namespace Lumra::ProgramGuard
