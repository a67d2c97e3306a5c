#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

/// Images as packages of actions hold them: the bytes of a bitmap file, with two digits for each.
struct TBitmapUtils {
  static String GetBitmapAsString(std::string_view bitmap);
  /// Exception for what is no such text.
  static std::string SetBitmapFromString(StringView text);
};

}  // namespace Lumra
