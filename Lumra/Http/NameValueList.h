#pragma once

#include <algorithm>
#include <vector>

#include "Lumra/Base/Text.h"

namespace Lumra::Http {

/// Headers or parameters in their order. Names ignore case.
class TNameValueList {
 public:
  struct TEntry {
    String Name, Value;
  };

  auto begin() const { return FEntries.begin(); }
  auto end() const { return FEntries.end(); }

  /// Of the first that has the name; empty when there is none.
  String Get(StringView name) const {
    const auto found = std::ranges::find_if(FEntries, Has{name});
    return found == FEntries.end() ? String() : found->Value;
  }
  /// Replaces the value that the name had. An empty one removes the entry.
  void Set(StringView name, StringView value) {
    if (value.empty()) {
      std::erase_if(FEntries, Has{name});
    } else if (const auto found = std::ranges::find_if(FEntries, Has{name});
               found != FEntries.end()) {
      found->Value = value;
    } else {
      Add(name, value);
    }
  }
  /// Keeps others that have the name.
  void Add(StringView name, StringView value) { FEntries.push_back({String(name), String(value)}); }

 private:
  struct Has {
    StringView Name;
    bool operator()(const TEntry& entry) const { return SameText(entry.Name, Name); }
  };

  std::vector<TEntry> FEntries;
};

}  // namespace Lumra::Http
