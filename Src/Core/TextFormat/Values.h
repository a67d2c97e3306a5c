#pragma once

#include <vector>

#include "Base/ClassInfo.h"
#include "Core/Interfaces/Serializable.h"
#include "Core/Interfaces/Types.h"

namespace Lumra {

// How the values of properties stand in the text of a project file.

/// Puts a backslash before each of \ " + = and >, and a blank in place of the character 0, which
/// would end the file.
String EscapeString(StringView text);
String UnEscapeString(StringView text);

/// At CR LF, CR and LF. Only behind a CR LF at the end follows one more line, an empty one.
std::vector<StringView> SplitLines(StringView text);

/// Whether a text can change it. Files hold no other properties.
bool IsSettable(const TPropertyInfo& property);

/// The cipher of a project; Blowfish for any other object.
TCryptoAlgorithm GetCryptoAlgorithm(ISerializable& root);
/// Of a property that has EncryptedWith. What cannot be decrypted is an empty text.
String EncryptValue(const TPropertyInfo& property, TCryptoAlgorithm algorithm, StringView value);
String DecryptValue(const TPropertyInfo& property, TCryptoAlgorithm algorithm, StringView value);

}  // namespace Lumra
