#pragma once

#include "Base/Exceptions.h"

namespace Lumra {

/// A value within another, while it is written. A collection may have come into itself.
class TWriterNesting {
 public:
  explicit TWriterNesting(int& depth) : FDepth(depth) {
    if (FDepth == MaximumDepth) throw Exception(u"Maximum nesting depth exceeded");
    ++FDepth;
  }
  TWriterNesting(const TWriterNesting&) = delete;
  ~TWriterNesting() { --FDepth; }

 private:
  static constexpr int MaximumDepth = 1000;  // as deep as documents are read
  int& FDepth;
};

}  // namespace Lumra
