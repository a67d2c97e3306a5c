#pragma once

#include <vector>

#include "Lumra/Base/Text.h"

namespace Lumra {

/// What a text says to those who know one kind of escape.
struct TReading {
  /// Where a letter stands in the text, or the end of that.
  size_t GetPlace(size_t letter) const;

  String Letters;
  struct TRun {
    size_t Letter, Place;
  };
  std::vector<TRun> Runs;  // of letters as they are in the text, each up to the end of an escape
};

/// As readers of addresses ("%"), of JSON and shells ("\"), of XML ("&") and of terminals understand
/// a text, if it has their escapes.
std::vector<TReading> ReadEachWay(StringView text);

/// A text as it is and in the spellings without such escapes: Base64 behind whatever may stand
/// before it, hexadecimal digits, single quotes in a shell, blanks in a form.
std::vector<String> SpellEachWay(const String& text);

}  // namespace Lumra
