#pragma once

namespace Lumra {

/// A function of one of our libraries that stand beside this one and are loaded by their first
/// user, since what they link to is large. Exception when the library cannot be loaded.
void* FindInModule(const char* library, const char* function);

}  // namespace Lumra
