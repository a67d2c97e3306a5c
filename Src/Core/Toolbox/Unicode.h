#pragma once

#include "Base/Text.h"

namespace Lumra {

struct TUnicodeUtils {
  /// "ANSI - Latin I", or "unknown".
  static String CodePageToString(int codePage);
};

}  // namespace Lumra
