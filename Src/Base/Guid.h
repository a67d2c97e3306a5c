#pragma once

#include "Base/Text.h"

namespace Lumra {

/// A new identifier in the form "{8C0BA5F2-…}": 38 characters, upper case.
String NewGuidText();

}  // namespace Lumra
