#include "Platform/Users.h"

#include <grp.h>
#include <pwd.h>
#include <unistd.h>

namespace Lumra {

TUser CurrentUser() {
  passwd entry;
  passwd* found = nullptr;
  char buffer[4096];
  getpwuid_r(geteuid(), &entry, buffer, sizeof buffer, &found);
  if (!found) return {NumberToText(geteuid()), {}};
  return {FromUtf8(found->pw_name), FromUtf8(found->pw_dir)};
}

bool IsInGroup(StringView name) {
  group entry;
  group* found = nullptr;
  std::string buffer(1 << 16, '\0');  // a group may have many members
  getgrnam_r(ToUtf8(name).c_str(), &entry, buffer.data(), buffer.size(), &found);
  return found && (found->gr_gid == getegid() || group_member(found->gr_gid));
}

}  // namespace Lumra
