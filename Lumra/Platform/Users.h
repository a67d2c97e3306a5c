#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

struct TUser {
  String Name;    // or the number of a user without one
  String Folder;  // empty when there is none
  String Shell;
  unsigned ID = 0, GroupID = 0;
};
/// The user whose rights this process has.
TUser CurrentUser();
/// Whether it also has those of a group.
bool IsInGroup(StringView name);

/// Lets a user in who has this password and may use this machine, as its administrator has settled
/// it for the service "lumra" of PAM, or for "other". Exception with the reason when not.
TUser LogIn(StringView name, StringView password);

}  // namespace Lumra
