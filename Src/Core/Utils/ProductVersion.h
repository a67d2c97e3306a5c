#pragma once

#include "Base/Text.h"

namespace Lumra {

/// Major, minor, release and build.
constexpr StringView ProductVersion = u"8.0.0.0";

}  // namespace Lumra
