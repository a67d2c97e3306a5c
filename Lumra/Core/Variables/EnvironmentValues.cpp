#include "Lumra/Core/Variables/EnvironmentValues.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "Lumra/Base/Environment.h"

namespace Lumra {

namespace {

struct TEntry {
  const IVariable* Variable;  // none for what is around them all, which comes first
  std::optional<String> Text;
};

struct TEntries : std::vector<TEntry> {
  iterator Find(const IVariable* variable) {
    return std::ranges::find(*this, variable, &TEntry::Variable);
  }

  const IVariable* Shown = nullptr;  // whose text the environment has
};

std::mutex Lock;
std::map<String, TEntries>& Names = *new std::map<String, TEntries>;

}  // namespace

static void Show(const String& name, const std::optional<String>& text) {
  text ? Environment::Set(name, *text) : Environment::Remove(name);
}

std::optional<EnvironmentValues::TOwnValue> EnvironmentValues::Get(const IVariable& variable,
                                                                   const String& name) {
  const std::lock_guard lock(Lock);
  const auto known = Names.find(name);
  if (known == Names.end()) return std::nullopt;
  TEntries& entries = known->second;
  const auto own = entries.Find(&variable);
  if (own == entries.end()) return std::nullopt;
  const auto text = entries.Shown == &variable ? Environment::Get(name) : own->Text;
  return TOwnValue{text.value_or(u""), std::prev(own)->Text.value_or(u"")};
}

void EnvironmentValues::Set(const IVariable* variable, const String& name,
                            const std::optional<String>& text) {
  const std::lock_guard lock(Lock);
  const auto former = Environment::Get(name);
  Show(name, text);  // may refuse it
  if (!variable && !Names.contains(name)) return;
  TEntries& entries = Names[name];
  if (entries.empty()) entries.push_back({nullptr, {}});
  entries.Find(entries.Shown)->Text = former;  // others may have changed it
  if (entries.Find(variable) == entries.end()) entries.push_back({variable, {}});
  entries.Find(variable)->Text = text;
  entries.Shown = variable;
}

void EnvironmentValues::Remove(const IVariable& variable, bool uncovers) {
  const std::lock_guard lock(Lock);
  for (auto& [name, entries] : Names) {
    const auto own = entries.Find(&variable);
    if (own == entries.end()) continue;
    entries.erase(own);
    if (entries.Shown != &variable) continue;
    entries.Shown = uncovers ? entries.back().Variable : nullptr;
    if (uncovers) Show(name, entries.back().Text);
  }
}

}  // namespace Lumra
