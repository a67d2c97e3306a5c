// Outlives the host that has started it, and ends the programs that this was waiting for.
#include <unistd.h>

#include <cerrno>
#include <fstream>

#include "Lumra/Platform/ProcessFamily.h"

int main() {
  // A host that waits for all its children must not wait for this one.
  if (fork() != 0) _exit(0);
  [[maybe_unused]] const int isRefused = chdir("/");  // who unmounts the folder of a build may
  // Nobody writes to this input. It ends with the last that could.
  char byte;
  while (read(STDIN_FILENO, &byte, 1) < 0 && errno == EINTR) {
  }
  Lumra::TMarkedPrograms programs;
  std::ifstream table("/proc/self/fd/3");
  std::string mark;
  for (int id; table >> id >> mark;) programs.emplace(id, mark);
  if (!programs.empty()) Lumra::EndFamily(programs, [] { usleep(5000); });
}
