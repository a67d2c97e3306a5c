#pragma once

#include "Lumra/Base/Text.h"

/// Prints the types that projects can hold and that have a word in their name, with the properties
/// that a project can give them. Those of packages are among them if these are loaded. False if
/// there is none.
bool PrintTypes(Lumra::StringView word);
