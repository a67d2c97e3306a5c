#pragma once

#include <array>
#include <optional>

#include "Base/Text.h"

namespace Lumra {

/// An identifier without its text, which takes eight times as much memory.
struct TGuid {
  /// None if the text is not exactly what ToText gives.
  static std::optional<TGuid> FromText(StringView text);
  /// In the form "{8C0BA5F2-…}": 38 characters, upper case.
  String ToText() const;

  std::array<unsigned char, 16> Bytes = {};
};

TGuid NewGuid();
inline String NewGuidText() { return NewGuid().ToText(); }

}  // namespace Lumra
