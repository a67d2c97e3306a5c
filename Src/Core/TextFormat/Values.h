#pragma once

#include <vector>

#include "Base/Text.h"

namespace Lumra {

// How the values of properties stand in the text of a project file.

/// Puts a backslash before each of \ " + = and >, and a blank in place of the character 0, which
/// would end the file.
String EscapeString(StringView text);
String UnEscapeString(StringView text);

/// At CR LF, CR and LF. Only behind a CR LF at the end follows one more line, an empty one.
std::vector<StringView> SplitLines(StringView text);

}  // namespace Lumra
