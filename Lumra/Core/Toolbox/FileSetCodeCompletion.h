#pragma once

#include "Lumra/Core/FileSets/FileSet.h"

namespace Lumra {

/// Which properties of a file set editors offer to people who write references and scripts.
struct TFileSetCodeCompletion {
  static bool IsFileSetClass(const TClassInfo& info) {
    return &info == &ClassInfoOf<TKWFileSetObject>();
  }
  /// Not those that say how files are found.
  static bool ShowInCodeCompletion(StringView property) {
    for (const StringView hidden :
         {u"BaseDirectory", u"PatternList", u"ExcludePatternList", u"FilterList"}) {
      if (SameText(property, hidden)) return false;
    }
    return true;
  }
};

}  // namespace Lumra
