#pragma once

#include <algorithm>
#include <cstdlib>

#include "Lumra/Base/Text.h"

namespace Lumra {

// Offsets, lines and characters count from 1, in UTF-16 units; -1 is none. The end of a range is
// the offset behind its last character.

struct TTextPosition {
  int Offset = -1, Line = -1, Character = -1;

  // Of two equal positions the first, or the last.
  static const TTextPosition& First(const TTextPosition& a, const TTextPosition& b);
  static const TTextPosition& Last(const TTextPosition& a, const TTextPosition& b);

  bool GetIsEmpty() const { return Line == -1; }
  /// By line and character: 1, not -1, when this position comes first.
  int CompareTo(const TTextPosition& other) const;
  bool IsEqualTo(const TTextPosition& other) const { return CompareTo(other) == 0; }
  String ToString() const;
};

struct TTextPositionRange {
  TTextPosition Start, End;

  /// The first range must come first.
  static TTextPositionRange Union(const TTextPositionRange& a, const TTextPositionRange& b) {
    return {a.Normalised().Start, b.Normalised().End};
  }

  bool GetIsEmpty() const { return Start.GetIsEmpty() && End.GetIsEmpty(); }
  bool GetIsZeroLength() const { return Start.IsEqualTo(End); }
  int GetLines() const { return std::abs(End.Line - Start.Line); }
  int GetLength() const;
  /// The same range, read forwards.
  TTextPositionRange Normalised() const;
  bool Contains(int offset) const;
  String ToString() const;
};

/// May run backwards, or have no end.
struct TTextRange {
  int StartOffset = -1, EndOffset = -1;

  static TTextRange Union(const TTextRange& a, const TTextRange& b);

  int GetFirstOffset() const { return std::min(StartOffset, EndOffset); }
  int GetLastOffset() const { return std::max(StartOffset, EndOffset); }
  int GetLength() const { return EndOffset == -1 ? 0 : EndOffset - StartOffset; }
  int GetAbsoluteLength() const { return std::abs(GetLength()); }
  TTextRange Normalised() const { return {GetFirstOffset(), GetLastOffset()}; }
  /// By the first offset: 1, not -1, when this range comes first.
  int CompareTo(const TTextRange& other) const;
  bool IsEqualTo(const TTextRange& other) const;
  bool BordersOn(const TTextRange& other) const;
  bool Contains(int offset) const;
  bool IntersectsWith(const TTextRange& other) const;
  String ToString() const;
};

}  // namespace Lumra
