#pragma once

#include "Base/Text.h"

namespace Lumra {

/// A file or folder beside our libraries, which all stand in one folder.
String PathBesideLibraries(StringView name);

/// A function of one of our libraries that stand beside this one and are loaded by their first
/// user, since what they link to is large. Exception when the library cannot be loaded.
void* FindInModule(const char* library, const char* function);
/// Some libraries load others that expect to find them without naming them. This is for the one
/// that has the function.
void ShareLibrary(void* function);

}  // namespace Lumra
