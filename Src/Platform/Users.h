#pragma once

#include "Base/Text.h"

namespace Lumra {

struct TUser {
  String Name;    // or the number of a user without one
  String Folder;  // empty when there is none
};
/// Whose rights this process has.
TUser CurrentUser();
/// Whether it also has those of a group.
bool IsInGroup(StringView name);

}  // namespace Lumra
