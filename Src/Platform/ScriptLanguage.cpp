#include "Platform/ScriptLanguage.h"

#include "Platform/Modules.h"

namespace Lumra {

std::unique_ptr<IScriptLanguage> CreateScriptLanguage(StringView name) {
  if (!SameText(name, u"JavaScript")) {
    throw Exception(u"There is no script language " + String(name));
  }
  static const auto create = reinterpret_cast<IScriptLanguage* (*)()>(
      FindInModule("libLumraJavaScript.so", "CreateScriptLanguage"));
  return std::unique_ptr<IScriptLanguage>(create());
}

}  // namespace Lumra
