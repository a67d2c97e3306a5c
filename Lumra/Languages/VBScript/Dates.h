#pragma once

#include <optional>

#include "Lumra/Base/Text.h"

namespace Lumra::VBScript {

enum class TDateOrder { OfSettings, MonthFirst };

/// "12/25/2026 3:30 PM", "25 Dec 2026", "2026-12-25", "15:30". The order counts where the numbers
/// allow two.
std::optional<double> ReadDate(StringView text, TDateOrder order = TDateOrder::OfSettings);

}  // namespace Lumra::VBScript
