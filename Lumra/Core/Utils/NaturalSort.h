#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

/// Orders names as file managers do: "a2" before "a10". A text sorts behind those that go on after
/// it: "file1" before "file". Ignores the case of A to Z.
int XPSortCompareStrings(StringView a, StringView b);

}  // namespace Lumra
