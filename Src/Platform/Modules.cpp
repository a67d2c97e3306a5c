#include "Platform/Modules.h"

#include <dlfcn.h>

#include <filesystem>

#include "Base/Exceptions.h"

namespace Lumra {

String PathBesideLibraries(StringView name) {
  Dl_info self;
  dladdr(reinterpret_cast<void*>(&PathBesideLibraries), &self);
  return FromUtf8(
      std::filesystem::absolute(self.dli_fname).replace_filename(ToUtf8(name)).native());
}

void* FindInModule(const char* library, const char* function) {
  const std::string path = ToUtf8(PathBesideLibraries(FromUtf8(library)));
  void* const handle = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  void* const found = handle ? dlsym(handle, function) : nullptr;
  if (!found) throw Exception(u"A part of the program cannot be loaded: " + FromUtf8(dlerror()));
  return found;
}

void ShareLibrary(void* function) {
  Dl_info library;
  dladdr(function, &library);
  dlopen(library.dli_fname, RTLD_NOW | RTLD_GLOBAL | RTLD_NOLOAD);
}

}  // namespace Lumra
