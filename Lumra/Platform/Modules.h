#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

/// A file or folder beside our libraries, which all stand in one folder.
String PathBesideLibraries(StringView name);

/// Loads a library, which stays loaded as long as the process lives. Exception with the reason when
/// that fails.
void* LoadModule(StringView path);
/// None when the library has no such function.
void* FindFunction(void* module, const char* name);

/// A function of one of our libraries that stand beside this one and are loaded by their first
/// user, since what they link to is large. Exception when the library cannot be loaded.
void* FindInModule(const char* library, const char* function);
/// Some libraries load others that expect to find them without naming them. This is for the one
/// that has the function.
void ShareLibrary(void* function);

}  // namespace Lumra
