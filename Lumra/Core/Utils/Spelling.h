#pragma once

#include <vector>

#include "Lumra/Base/Text.h"

namespace Lumra {

/// What all spellings of a text have in common: its letters without case, marks, blanks, quotes,
/// escapes, and the signs in which the alphabets of Base64 differ.
struct TBareText {
  explicit TBareText(StringView text);

  struct TPlace {
    size_t Start, End;
  };
  String Letters;
  std::vector<TPlace> Places;  // of the spelling of each letter

 private:
  void Add(char16_t letter, TPlace place);
};

/// What stands in an address or in quotes, without its escapes.
String Unescape(StringView text);

}  // namespace Lumra
