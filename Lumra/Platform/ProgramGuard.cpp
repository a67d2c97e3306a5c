#include "Lumra/Platform/ProgramGuard.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <iostream>
#include <mutex>

#include "Lumra/Platform/Descriptors.h"
#include "Lumra/Platform/Modules.h"
#include "Lumra/Platform/ProcessFamily.h"
#include "Lumra/Platform/SpawnSettings.h"

namespace Lumra::ProgramGuard {

namespace {

struct TGuard {
  void Tell();
  void Start();

  std::mutex Lock;
  int Owner = 0;  // the process
  bool HasComplained = false;
  TMarkedPrograms Programs;
  TDescriptor Life;  // of this process: a pipe to which nothing is written
  TDescriptor Table;
};

}  // namespace

void TGuard::Start() {
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) return;
  const TDescriptor input(ends[0]);
  TDescriptor life(ends[1]), table(memfd_create("programs", MFD_CLOEXEC));
  TSpawnSettings settings;
  posix_spawn_file_actions_adddup2(&settings.Actions, input.Get(), STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&settings.Actions, table.Get(), 3);
  for (const int stream : {STDOUT_FILENO, STDERR_FILENO}) {
    posix_spawn_file_actions_addopen(&settings.Actions, stream, "/dev/null", O_WRONLY, 0);
  }
  posix_spawn_file_actions_addclosefrom_np(&settings.Actions, 4);
  std::string program = ToSystem(PathBesideLibraries(u"LumraGuard"));
  char* arguments[] = {program.data(), nullptr};
  char* noVariables[] = {nullptr};
  pid_t id;
  const int error = posix_spawn(&id, program.c_str(), &settings.Actions, &settings.Attributes,
                                arguments, noVariables);
  if (error) {  // programs run without it too, and the next one tries again
    if (!std::exchange(HasComplained, true)) {
      std::cerr << program << ": " << strerror(error)
                << ". So the programs of a build will go on when this process is killed."
                << std::endl;
    }
    return;
  }
  while (waitpid(id, nullptr, 0) < 0 && errno == EINTR) {
  }
  Life = std::move(life);
  Table = std::move(table);
}

void TGuard::Tell() {
  if (!Life) Start();
  std::string table;
  for (const auto& [id, mark] : Programs) {
    std::string program = std::to_string(id) + " " + mark;
    program.resize(63, ' ');  // with its end a part of a page, which is written whole or not at all
    table += program + '\n';
  }
  [[maybe_unused]] const ssize_t written = pwrite(Table.Get(), table.data(), table.size(), 0);
  [[maybe_unused]] const int isRefused = ftruncate(Table.Get(), table.size());
}

static TGuard& Guard() {
  static TGuard& guard = *new TGuard;  // threads may go on after main
  return guard;
}

void Add(int id, const std::string& mark) {
  const std::lock_guard lock(Guard().Lock);
  if (std::exchange(Guard().Owner, getpid()) != getpid()) {  // this process was forked
    Guard().Programs.clear();
    Guard().Life = TDescriptor();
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
