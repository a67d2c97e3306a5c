#include "Core/Variables/Passwords.h"

#include <atomic>
#include <map>
#include <shared_mutex>

#include "Core/Utils/Strings.h"

namespace Lumra {

namespace {

struct TLongestFirst {
  bool operator()(const String& a, const String& b) const {
    return a.size() != b.size() ? a.size() > b.size() : a < b;
  }
};

struct THiddenTexts {
  std::shared_mutex Lock;
  std::map<String, int, TLongestFirst> Users;  // how many objects hide the text
  std::atomic<bool> IsEmpty = true;
};

THiddenTexts& HiddenTexts() {
  static THiddenTexts& texts = *new THiddenTexts;
  return texts;
}

}  // namespace

String HidePasswords(String text) {
  constexpr StringView Stars = u"*****";
  THiddenTexts& hidden = HiddenTexts();
  if (hidden.IsEmpty) return text;
  const std::shared_lock lock(hidden.Lock);
  for (const auto& [password, users] : hidden.Users) {
    if (text.find(password) != text.npos) text = FastReplace(text, password, Stars);
  }
  return text;
}

void KeepHidden(const String& password) {
  static std::mutex& lock = *new std::mutex;
  static auto& kept = *new std::map<String, THiddenPasswords>;
  const std::lock_guard guard(lock);
  kept.try_emplace(password, std::vector{password});
}

THiddenPasswords::THiddenPasswords(const std::vector<String>& passwords) {
  constexpr size_t ShortestHidden = 3;
  for (const String& password : passwords) {
    // In the values of other variables a "%%" has become "%". Programs write line by line.
    for (const String& form : {password, FastReplace(password, u"%%", u"%")}) {
      FTexts.push_back(form);
      for (const StringView line : SplitStr(form)) FTexts.emplace_back(line);
    }
  }
  std::erase_if(FTexts, [](const String& text) { return Trim(text).size() < ShortestHidden; });

  THiddenTexts& hidden = HiddenTexts();
  const std::lock_guard lock(hidden.Lock);
  for (const String& text : FTexts) ++hidden.Users[text];
  hidden.IsEmpty = hidden.Users.empty();
}

THiddenPasswords::~THiddenPasswords() {
  THiddenTexts& hidden = HiddenTexts();
  const std::lock_guard lock(hidden.Lock);
  for (const String& text : FTexts) {
    const auto entry = hidden.Users.find(text);
    if (--entry->second == 0) hidden.Users.erase(entry);
  }
  hidden.IsEmpty = hidden.Users.empty();
}

}  // namespace Lumra
