#pragma once

#include <vector>

#include "Lumra/Base/Text.h"

namespace Lumra {

/// What opens something by itself in a secret with several parts: texts in JSON, passwords in
/// connection strings and settings, tokens of headers, the login and the long codes in addresses.
std::vector<String> GetSecretParts(StringView secret);

/// Whether the line is no secret although it stands in one: many files have a "kind: Config",
/// "name = build", "PORT=8080" or "context:".
bool IsCommonSetting(StringView line);

/// The beginnings of a secret that are none: addresses up to the name of their host, and the names
/// of headers.
std::vector<String> GetPublicBeginnings(StringView secret);

}  // namespace Lumra
