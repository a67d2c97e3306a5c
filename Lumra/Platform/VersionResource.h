#pragma once

#include <optional>

#include "Lumra/Base/Text.h"

namespace Lumra {

/// The version block in a program or library for Windows.
struct TVersionResource {
  /// The fixed part, if it is there. Each half of a version has two numbers, the first in the high
  /// word.
  struct TFixed {
    uint32_t Signature, FileVersionHigh, FileVersionLow;
    /// "1.2.3.4"
    String GetFileVersion() const;
  };

  /// Nothing when the file has none, or is damaged.
  static std::optional<TVersionResource> Read(StringView fileName);

  std::optional<TFixed> Fixed;
  TNameMap<String> Texts;  // in the first language
};

}  // namespace Lumra
