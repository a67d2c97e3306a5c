#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

/// A picture of 16 by 16 points. Hosts that draw load it.
struct TIcon {
  String ResourceName = {};
  std::string Bitmap = {};  // else the bytes of a bitmap file
};

/// Images as packages of actions hold them: the bytes of a bitmap file, with two digits for each.
struct TBitmapUtils {
  static String GetBitmapAsString(std::string_view bitmap);
  /// Exception for what is no such text.
  static std::string SetBitmapFromString(StringView text);
  /// Empty for what is no bitmap of the size.
  static TIcon ReadIcon(StringView text);
};

}  // namespace Lumra
