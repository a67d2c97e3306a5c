#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

// The names of log files.

/// The path without the extension, "_" for each ASCII character of the name that is no letter, no
/// digit, and neither a blank nor "-" or "_".
String SanitiseText(StringView fileName);
/// As older logs are named: "_" also for blanks and "-".
String SanitiseTextOld(StringView fileName);
/// As SanitiseText, with the extension.
String SanitiseLogFileName(StringView fileName);
bool IsKWLogArchiveDB(StringView fileName);

}  // namespace Lumra
