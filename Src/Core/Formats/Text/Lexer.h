#pragma once

#include "Core/Parsing/BaseLexer.h"

namespace Lumra {

enum class TDSLTokenKind : uint8_t {
  tkProject,      // only as the first word of a text
  tkDoubleQuote,  // one that is never closed
  tkEquals,
  tkText,  // any other word
  tkQuotedText,
  tkBegin,
  tkBeginScript,
  tkEnd,
  tkEndScript,
  tkWhiteSpace,
  tkLineEnd,
  tkGreaterThan,
  tkPlus,
  tkEOF
};

/// Only blanks, line ends and the character 0 separate words.
constexpr bool IsInWord(char16_t c) {
  return c > u' ' || (c && c != u' ' && c != u'\t' && c != u'\r' && c != u'\n');
}

/// The keyword that a word is, in any case, or else tkText.
TDSLTokenKind GetKeyword(StringView word, bool allowProject);

/// Cuts the text of a project file into words, quoted texts, signs and line ends. "a=b" is one
/// word.
class TDSLLexer : public TBaseLexer<TDSLTokenKind> {
 public:
  explicit TDSLLexer(StringView text) : TBaseLexer(text) {}

  TToken<TDSLTokenKind> Next();
  /// In scripts a quote is a character like any other, since they need not be balanced.
  void SetReadingScript(bool isReadingScript) { FIsReadingScript = isReadingScript; }

 private:
  TToken<TDSLTokenKind> NextWord();
  TToken<TDSLTokenKind> NextQuotedText();

  bool FIsReadingScript = false;
};

}  // namespace Lumra
