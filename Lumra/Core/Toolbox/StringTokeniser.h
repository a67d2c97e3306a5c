#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

/// Walks over a text. A token is one character, 0 behind the last one.
class TStringTokeniser {
 public:
  explicit TStringTokeniser(StringView text) : FString(text) {}

  const String& GetTheString() const { return FString; }
  void SetTheString(StringView text);
  void Reset() { FIndex = 0; }

  char16_t Token() const { return At(FIndex); }
  char16_t PeekNextToken() const { return At(FIndex + 1); }
  bool EOL() const { return FIndex >= FString.size(); }
  /// Counts from 1.
  int GetPosition() const { return int(FIndex) + 1; }
  String RemainingString() const { return FString.substr(FIndex); }

  /// Moves on and gives what is there.
  char16_t NextToken();
  /// Moves on. Exception when another token is there.
  void CheckToken(char16_t token);
  void SkipBlanks();

  // These give what they pass, without the blanks before it, and stop at the token.

  /// Does not move when it is there already.
  String SkipToToken(char16_t token, bool preserveWhitespace = false);
  /// Any of the tokens. Passes one character at least unless it is one of them.
  String SkipToToken(StringView tokens, bool preserveWhitespace = false);
  String SkipToEOL();

  /// Moves behind the text, and to the end when there is none. Then it gives nothing.
  String SkipToString(StringView text, bool includeStr = false);

 private:
  char16_t At(size_t index) const { return index < FString.size() ? FString[index] : 0; }
  /// Moves there, the end at most, and gives what it passes.
  String PassTo(size_t index);

  String FString;
  size_t FIndex = 0;
};

}  // namespace Lumra
