#include "Lumra/Core/Project/RunningProjects.h"

#include <map>
#include <mutex>

namespace Lumra {

static std::mutex OwnersLock;
static std::map<const IKWProject*, const void*>& Owners() {
  static auto& owners = *new std::map<const IKWProject*, const void*>;
  return owners;
}

bool TakeProject(const IKWProject& project, const void* owner) {
  const std::lock_guard lock(OwnersLock);
  return Owners().try_emplace(&project, owner).first->second == owner;
}

void ReleaseProject(const IKWProject& project, const void* owner) {
  const std::lock_guard lock(OwnersLock);
  const auto found = Owners().find(&project);
  if (found != Owners().end() && found->second == owner) Owners().erase(found);
}

void CheckNotRunning(const Ref<IKWProject>& project) {
  const std::lock_guard lock(OwnersLock);
  if (!project || !Owners().contains(project.Get())) return;
  throw Exception(u"The project is running. Stop it first.");
}

}  // namespace Lumra
