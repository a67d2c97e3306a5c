#include "Platform/Modules.h"

#include <dlfcn.h>

#include <filesystem>

#include "Base/Exceptions.h"

namespace Lumra {

void* FindInModule(const char* library, const char* function) {
  Dl_info self;
  dladdr(reinterpret_cast<void*>(&FindInModule), &self);
  const auto path = std::filesystem::path(self.dli_fname).replace_filename(library);
  void* const handle = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  void* const found = handle ? dlsym(handle, function) : nullptr;
  if (!found) throw Exception(u"A part of the program cannot be loaded: " + FromUtf8(dlerror()));
  return found;
}

}  // namespace Lumra
