#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

struct TUnicodeUtils {
  /// "ANSI - Latin I", or "unknown".
  static String CodePageToString(int codePage);
};

}  // namespace Lumra
