#pragma once

#include <optional>
#include <vector>

#include "Lumra/Base/Text.h"

namespace Lumra {

// A tree of keys with typed values, as projects for other systems expect one. The keys of the
// current user lie beside the user's settings, all others beside those of the machine. Each call
// reads the file anew, and none raises.

/// Files hold the numbers.
enum class TRegistryRoot : uint32_t {
  ClassesRoot = 0x80000000,
  CurrentUser,
  LocalMachine,
  Users,
  PerformanceData,
  CurrentConfig
};
enum class TRegistryType { None = 0, Text = 1, ExpandText = 2, Number = 4, MultiText = 7 };

// What is behind the last backslash of a path names the value; when that is nothing, the key's
// default value is meant. A path without a backslash leads nowhere.

bool RegSetString(TRegistryRoot root, StringView path, StringView text);
bool RegSetExpandString(TRegistryRoot root, StringView path, StringView text);
/// The items have a null character between them.
bool RegSetMultiString(TRegistryRoot root, StringView path, StringView text);
bool RegSetDWORD(TRegistryRoot root, StringView path, uint32_t number);
// Nothing when the value is missing or of another type.
std::optional<String> RegGetString(TRegistryRoot root, StringView path);
std::optional<String> RegGetExpandString(TRegistryRoot root, StringView path);
/// A null character follows the last item, too.
std::optional<String> RegGetMultiString(TRegistryRoot root, StringView path);
std::optional<uint32_t> RegGetDWORD(TRegistryRoot root, StringView path);
bool RegValueExists(TRegistryRoot root, StringView path);
TRegistryType RegGetValueType(TRegistryRoot root, StringView path);
bool RegDelValue(TRegistryRoot root, StringView path);

/// Tests the key before the last backslash.
bool RegKeyExists(TRegistryRoot root, StringView path);
/// A key that has others below it stays.
bool RegDelKey(TRegistryRoot root, StringView path);
// Names in a key, of which the whole path is given.
std::optional<std::vector<String>> RegEnumValues(TRegistryRoot root, StringView keyPath);
std::optional<std::vector<String>> RegEnumKeys(TRegistryRoot root, StringView keyPath);

}  // namespace Lumra
