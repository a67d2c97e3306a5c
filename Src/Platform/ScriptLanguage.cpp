#include "Platform/ScriptLanguage.h"

#include <dlfcn.h>

#include <filesystem>

namespace Lumra {

using TCreate = IScriptLanguage* (*)();

/// A library of ours that stands beside this one. What it links to is large, so that only those who
/// run such scripts load it.
static TCreate LoadLanguage(const char* library) {
  Dl_info self;
  dladdr(reinterpret_cast<void*>(&LoadLanguage), &self);
  const auto path = std::filesystem::path(self.dli_fname).replace_filename(library);
  void* const handle = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!handle) throw Exception(u"The script language cannot be loaded: " + FromUtf8(dlerror()));
  return reinterpret_cast<TCreate>(dlsym(handle, "CreateScriptLanguage"));
}

std::unique_ptr<IScriptLanguage> CreateScriptLanguage(StringView name) {
  if (!SameText(name, u"JavaScript")) {
    throw Exception(u"There is no script language " + String(name));
  }
  static const TCreate create = LoadLanguage("libLumraJavaScript.so");
  return std::unique_ptr<IScriptLanguage>(create());
}

}  // namespace Lumra
