#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

// How the values of properties stand in the text of a project file.

/// Puts a backslash before each of \ " + = and >, and a blank in place of the character 0, which
/// would end the file.
String EscapeString(StringView text);
void AppendEscaped(String& target, StringView text);
String UnEscapeString(StringView text);

}  // namespace Lumra
