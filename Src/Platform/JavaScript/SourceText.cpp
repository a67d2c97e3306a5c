#include "Platform/JavaScript/SourceText.h"

#include <algorithm>

namespace Lumra {

namespace {

enum class TTokenKind { Name, Keyword, Value, Sign };

struct TToken {
  size_t Begin, End;
  TTokenKind Kind;
  size_t Opening = 0;  // of a ")": the place of its "(" among the tokens
};

constexpr StringView LineEnds = u"\r\n\u2028\u2029";

bool IsNameCharacter(char16_t c) {
  return IsLetter(c) || IsDigit(c) || c == u'_' || c == u'$' || c > 127;
}

/// After these begins an expression, so that "/" opens a regular expression and "(" is no call.
bool IsKeyword(StringView name) {
  static constexpr StringView Keywords[] = {
      u"case",     u"catch", u"delete", u"do",         u"else",  u"for",
      u"function", u"if",    u"in",     u"instanceof", u"new",   u"return",
      u"switch",   u"throw", u"typeof", u"void",       u"while", u"with"};
  return std::binary_search(std::begin(Keywords), std::end(Keywords), name);
}

/// The end of a text, template or regular expression.
size_t SkipQuoted(StringView text, size_t begin) {
  const char16_t quote = text[begin];
  bool isInClass = false;
  for (size_t i = begin + 1; i < text.size(); ++i) {
    if (text[i] == u'\\') {
      ++i;
    } else if (quote == u'/' && (text[i] == u'[' || text[i] == u']')) {
      isInClass = text[i] == u'[';
    } else if (text[i] == quote && !isInClass) {
      return i + 1;
    }
  }
  return text.size();
}

class TTokenizer {
 public:
  explicit TTokenizer(StringView text) : FText(text) {
    for (size_t i = 0; i < text.size();) i = Next(i);
  }

  std::vector<TToken> Tokens;

 private:
  size_t Next(size_t begin) {
    const char16_t c = FText[begin];
    if (c <= u' ') return begin + 1;
    const StringView start = FText.substr(begin, 2);
    if (start == u"//") return std::min(FText.find_first_of(LineEnds, begin), FText.size());
    if (start == u"/*") {
      const size_t end = FText.find(u"*/", begin + 2);
      return end == FText.npos ? FText.size() : end + 2;
    }
    if (c == u'"' || c == u'\'' || c == u'`' || (c == u'/' && IsExpressionDue())) {
      return Add(begin, SkipQuoted(FText, begin), TTokenKind::Value);
    }
    if (!IsNameCharacter(c)) return AddSign(begin);
    size_t end = begin;
    while (end < FText.size() && IsNameCharacter(FText[end])) ++end;
    if (IsDigit(c)) return Add(begin, end, TTokenKind::Value);
    const bool isMember = !Tokens.empty() && FText[Tokens.back().Begin] == u'.';
    const bool isKeyword = !isMember && IsKeyword(FText.substr(begin, end - begin));
    return Add(begin, end, isKeyword ? TTokenKind::Keyword : TTokenKind::Name);
  }

  size_t Add(size_t begin, size_t end, TTokenKind kind) {
    Tokens.push_back({begin, end, kind});
    return end;
  }

  size_t AddSign(size_t begin) {
    if (FText[begin] == u'(') FOpenings.push_back(Tokens.size());
    Add(begin, begin + 1, TTokenKind::Sign);
    if (FText[begin] == u')' && !FOpenings.empty()) {
      Tokens.back().Opening = FOpenings.back();
      FOpenings.pop_back();
    }
    return begin + 1;
  }

  bool IsExpressionDue() const {
    if (Tokens.empty() || Tokens.back().Kind == TTokenKind::Keyword) return true;
    constexpr StringView Closing = u")]}";
    return Tokens.back().Kind == TTokenKind::Sign &&
           Closing.find(FText[Tokens.back().Begin]) == Closing.npos;
  }

  const StringView FText;
  std::vector<size_t> FOpenings;
};

/// Finds where the text needs something inserted.
class TRewriter {
 public:
  explicit TRewriter(StringView text) : FText(text), FTokens(TTokenizer(text).Tokens) {}

  void MarkThrows() {
    for (size_t i = 0; i < FTokens.size(); ++i) {
      const bool isThrow = FTokens[i].Kind == TTokenKind::Keyword && Is(i, u"throw");
      if (isThrow && !Is(i + 1, u":")) Insertions.emplace_back(FTokens[i].End, u" $thrown=");
    }
  }
  void ReplaceAssignedCalls() {
    for (size_t i = 0; i < FTokens.size(); ++i) {
      const bool isAssigned = Is(i + 1, u"=") && !Is(i + 1, u"==") && !Is(i + 1, u"=>");
      if (!isAssigned || !IsCall(i)) continue;
      Insertions.emplace_back(FTokens[FTokens[i].Opening].Begin, u".$at");
      Insertions.emplace_back(FTokens[i].End, u".$value");
    }
  }
  void AddBreakPoint(int line) {
    const auto isBefore = [](const TToken& token, size_t offset) { return token.Begin < offset; };
    const auto first =
        std::lower_bound(FTokens.begin(), FTokens.end(), FindLine(FText, line), isBefore);
    if (first == FTokens.end() || first->Begin >= FindLine(FText, line + 1)) return;
    if (!BeginsStatement(first - FTokens.begin())) return;
    Insertions.emplace_back(first->Begin, u"$line=" + NumberToText(line) + u";");
  }

  std::vector<std::pair<size_t, String>> Insertions;

 private:
  bool Is(size_t token, StringView wanted) const {
    return token < FTokens.size() && FText.substr(FTokens[token].Begin, wanted.size()) == wanted;
  }

  /// Whether the token is the ")" of one.
  bool IsCall(size_t token) const {
    const size_t opening = FTokens[token].Opening;
    return Is(token, u")") && opening > 0 &&
           (FTokens[opening - 1].Kind == TTokenKind::Name || Is(opening - 1, u"]"));
  }

  /// Of the first token of a line. The statement before it need not have a semicolon.
  bool BeginsStatement(size_t token) const {
    const TToken& first = FTokens[token];
    if (first.Kind == TTokenKind::Value) return false;  // perhaps 'use strict'
    static constexpr StringView Inner[] = {u"case", u"catch",   u"default",
                                           u"else", u"finally", u"in"};
    const StringView word = FText.substr(first.Begin, first.End - first.Begin);
    if (std::find(std::begin(Inner), std::end(Inner), word) != std::end(Inner)) return false;
    if (Is(token + 1, u":")) return false;
    if (token == 0 || Is(token - 1, u";") || Is(token - 1, u"{") || Is(token - 1, u"}")) {
      return true;
    }
    const TTokenKind before = FTokens[token - 1].Kind;
    const bool isAfterValue =
        before == TTokenKind::Name || before == TTokenKind::Value || IsCall(token - 1);
    return isAfterValue && first.Kind != TTokenKind::Sign;
  }

  const StringView FText;
  const std::vector<TToken> FTokens;
};

}  // namespace

TSourceText::TSourceText(StringView text, const std::vector<int>& breakPoints) {
  TRewriter rewriter(text);
  rewriter.MarkThrows();
  rewriter.ReplaceAssignedCalls();
  for (const int line : breakPoints) rewriter.AddBreakPoint(line);
  std::sort(rewriter.Insertions.begin(), rewriter.Insertions.end());

  size_t copied = 0;
  for (const auto& [offset, inserted] : rewriter.Insertions) {
    FText += text.substr(copied, offset - copied);
    FInsertions.push_back({FText.size(), inserted.size()});
    FText += inserted;
    copied = offset;
  }
  FText += text.substr(copied);
}

void TSourceText::RemoveInsertions() {
  for (; !FInsertions.empty(); FInsertions.pop_back()) {
    FText.erase(FInsertions.back().Offset, FInsertions.back().Length);
  }
}

int TSourceText::GetGivenColumn(int line, int column) const {
  const size_t begin = FindLine(FText, line);
  const size_t end = begin + column - 1;
  size_t inserted = 0;
  for (const TInsertion& insertion : FInsertions) {
    if (insertion.Offset < begin || insertion.Offset >= end) continue;
    inserted += std::min(insertion.Length, end - insertion.Offset);
  }
  return column - int(inserted);
}

std::vector<size_t> FindTokens(StringView text, int line) {
  const size_t begin = FindLine(text, line), end = FindLine(text, line + 1);
  const auto isOperator = [&](size_t place) {
    return StringView(u"!%&*+-/<=>?^|").find(text[place]) != StringView::npos;
  };
  std::vector<size_t> found;
  for (const TToken& token : TTokenizer(text).Tokens) {
    if (token.Begin < begin || token.Begin >= end) continue;
    const bool isWithin =
        token.Begin > begin && isOperator(token.Begin - 1) && isOperator(token.Begin);
    if (!isWithin) found.push_back(token.Begin);
  }
  return found;
}

size_t FindLine(StringView text, int line) {
  size_t begin = 0;
  for (; line > 1; --line) {
    begin = text.find_first_of(LineEnds, begin);
    if (begin == text.npos) return text.size();
    begin += text.substr(begin, 2) == u"\r\n" ? 2 : 1;
  }
  return begin;
}

}  // namespace Lumra
