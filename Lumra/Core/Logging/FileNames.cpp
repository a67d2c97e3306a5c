#include "Lumra/Core/Logging/FileNames.h"

#include "Lumra/Base/Paths.h"

namespace Lumra {

static String Sanitise(StringView fileName, StringView allowed) {
  String name = ChangeFileExt(ExtractFileName(fileName), {});
  for (char16_t& c : name) {
    const bool stays = c > 127 || IsLetter(c) || IsDigit(c) || allowed.find(c) != allowed.npos;
    if (!stays) c = u'_';
  }
  return String(ExtractFilePath(fileName)) + name;
}

String SanitiseText(StringView fileName) { return Sanitise(fileName, u" -_"); }
String SanitiseTextOld(StringView fileName) { return Sanitise(fileName, u"_"); }
String SanitiseLogFileName(StringView fileName) {
  return SanitiseText(fileName).append(ExtractFileExt(fileName));
}

bool IsKWLogArchiveDB(StringView fileName) {
  const StringView extension = ExtractFileExt(fileName);
  return SameText(extension, u".kwl8") || SameText(extension, u".kwl7");
}

}  // namespace Lumra
