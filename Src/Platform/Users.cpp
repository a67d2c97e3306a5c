#include "Platform/Users.h"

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

}  // namespace Lumra
