#include "Platform/VBScript/Errors.h"

#include "Platform/ScriptErrors.h"

namespace Lumra::VBScript {

void Fail(int number, StringView about) {
  String description = TextOfScriptError(number);
  if (!about.empty()) description += u": '" + String(about) + u"'";
  throw TFailure{number, RuntimeSource, description};
}

}  // namespace Lumra::VBScript
