#pragma once

#include "Lumra/Base/DateTime.h"

namespace Lumra {

/// Gives this thread format settings of its own, or with none those of the process. Returns what it
/// had.
TFormatSettings* ExchangeFormatSettings(TFormatSettings* own);

}  // namespace Lumra
