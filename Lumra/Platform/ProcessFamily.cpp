#include "Lumra/Platform/ProcessFamily.h"

#include <signal.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>

namespace Lumra {

std::string ReadFacts(int id, const char* name) {
  std::ostringstream text;
  text << std::ifstream("/proc/" + std::to_string(id) + "/" + name).rdbuf();
  return text.str();
}

namespace {

struct TRunningProcess {
  int ID, Parent, Session;
};

std::vector<TRunningProcess> GetRunningProcesses() {
  std::vector<TRunningProcess> processes;
  std::error_code error;
  for (const auto& entry : std::filesystem::directory_iterator("/proc", error)) {
    TRunningProcess process = {atoi(entry.path().filename().c_str()), 0, 0};
    if (process.ID <= 0) continue;
    // The name in parentheses may hold anything.
    const std::string status = ReadFacts(process.ID, "stat");
    const size_t nameEnd = status.rfind(')');
    if (nameEnd != status.npos &&
        sscanf(&status[nameEnd], ") %*c %d %*d %d", &process.Parent, &process.Session) == 2) {
      processes.push_back(process);
    }
  }
  return processes;
}

}  // namespace

std::vector<int> EndFamily(const TMarkedPrograms& programs) {
  // Each is stopped before its children are sought. Else it could start more, or go on without them
  // and end by itself.
  std::set<int> family;
  const auto add = [&](int id) {
    const bool isNew = family.insert(id).second;
    if (isNew) kill(id, SIGSTOP);
    return isNew;
  };
  const auto belongs = [&](const TRunningProcess& process) {
    if (family.contains(process.Parent) || family.contains(process.Session)) return true;
    const std::string variables = ReadFacts(process.ID, "environ");
    return std::ranges::any_of(programs, [&](const auto& program) {
      return variables.find(program.second) != variables.npos;
    });
  };
  for (const auto& program : programs) add(program.first);
  for (bool hasGrown = true; hasGrown;) {
    hasGrown = false;
    for (const TRunningProcess& process : GetRunningProcesses()) {
      if (belongs(process) && add(process.ID)) hasGrown = true;
    }
  }
  std::vector<int> refused;
  for (const int id : family) {
    if (kill(id, SIGKILL) != 0 && errno == EPERM) refused.push_back(id);
  }
  return refused;
}

}  // namespace Lumra
