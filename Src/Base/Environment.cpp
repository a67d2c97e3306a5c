#include "Base/Environment.h"

#include <unistd.h>

#include <algorithm>
#include <mutex>

#include "Base/Exceptions.h"

namespace Lumra {

namespace {

struct TEntry {
  String Name, Value;
};

struct TTable {
  TTable() {
    for (char** entry = environ; *entry; ++entry) {
      const String text = FromUtf8(*entry);
      const size_t end = text.find(u'=', 1);
      if (end != text.npos) Entries.push_back({text.substr(0, end), text.substr(end + 1)});
    }
  }

  std::vector<TEntry>::iterator Find(StringView name) {
    const auto exact = std::find_if(Entries.begin(), Entries.end(),
                                    [&](const TEntry& entry) { return entry.Name == name; });
    if (exact != Entries.end()) return exact;
    return std::find_if(Entries.begin(), Entries.end(),
                        [&](const TEntry& entry) { return SameText(entry.Name, name); });
  }

  std::mutex Lock;
  std::vector<TEntry> Entries;
};

}  // namespace

static TTable& Table() {
  static TTable& table = *new TTable;
  return table;
}

std::optional<String> Environment::Get(StringView name) {
  const std::lock_guard lock(Table().Lock);
  const auto entry = Table().Find(name);
  if (entry == Table().Entries.end()) return std::nullopt;
  return entry->Value;
}

void Environment::Set(StringView name, StringView value) {
  const bool isNameValid = !name.empty() && name.find(u'=') == name.npos;
  if (!isNameValid || name.find(u'\0') != name.npos || value.find(u'\0') != value.npos) {
    throw EArgumentException(u"'" + String(name) + u"' cannot be an environment variable");
  }
  const std::lock_guard lock(Table().Lock);
  const auto entry = Table().Find(name);
  if (entry == Table().Entries.end()) {
    Table().Entries.push_back({String(name), String(value)});
  } else {
    entry->Value = value;
  }
}

void Environment::Remove(StringView name) {
  const std::lock_guard lock(Table().Lock);
  const auto entry = Table().Find(name);
  if (entry != Table().Entries.end()) Table().Entries.erase(entry);
}

std::vector<String> Environment::GetAll() {
  const std::lock_guard lock(Table().Lock);
  std::vector<String> all;
  for (const auto& [name, value] : Table().Entries) all.push_back(name + u"=" + value);
  return all;
}

}  // namespace Lumra
