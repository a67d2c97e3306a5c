#include "Core/TextFormat/Values.h"

#include "Core/Interfaces/Project.h"
#include "Core/Utils/Crypto.h"

namespace Lumra {

static bool IsSpecial(char16_t c) { return c == u'"' || c == u'+' || c == u'=' || c == u'>'; }

String EscapeString(StringView text) {
  const auto needsCare = [](char16_t c) { return c == u'\\' || IsSpecial(c) || c == 0; };
  String result;
  result.reserve(text.size());
  for (;;) {
    const auto next = std::find_if(text.begin(), text.end(), needsCare);
    result.append(text.begin(), next);
    if (next == text.end()) return result;
    result += *next ? String{u'\\', *next} : u" ";
    text.remove_prefix(next - text.begin() + 1);
  }
}

String UnEscapeString(StringView text) {
  String result;
  result.reserve(text.size());
  for (;;) {
    const size_t start = std::min(text.find(u'\\'), text.size());
    result += text.substr(0, start);
    if (start == text.size()) return result;
    text.remove_prefix(start);
    const size_t count = std::min(text.find_first_not_of(u'\\'), text.size());
    text.remove_prefix(count);
    // Two backslashes are one. Then the last one belongs to a special character behind it, even
    // where that has none of its own.
    const bool isEscape = !text.empty() && IsSpecial(text[0]);
    result.append((count + 1) / 2 - isEscape, u'\\');
  }
}

std::vector<StringView> SplitLines(StringView text) {
  const auto isBreak = [](char16_t c) { return c == u'\r' || c == u'\n'; };
  std::vector<StringView> lines;
  bool endsWithBoth = false;
  do {
    const size_t end = std::find_if(text.begin(), text.end(), isBreak) - text.begin();
    lines.push_back(text.substr(0, end));
    text.remove_prefix(end);
    endsWithBoth = text.starts_with(LineBreak);
    text.remove_prefix(std::min<size_t>(endsWithBoth ? 2 : 1, text.size()));
  } while (!text.empty());
  if (endsWithBoth) lines.emplace_back();
  return lines;
}

bool IsSettable(const TPropertyInfo& property) {
  return property.Setter || property.Type->Kind == TTypeKind::Strings;
}

TCryptoAlgorithm GetCryptoAlgorithm(ISerializable& root) {
  const auto project = FindInterface<IKWProject>(&root);
  return project ? project->GetCryptoAlgorithm() : TCryptoAlgorithm::Blowfish;
}

// A setting that is missing gives an empty pass phrase, which no cipher takes.
static String PassPhrase(const String& setting) {
  const auto found = SecretKeys().find(setting);
  return found == SecretKeys().end() ? String() : found->second;
}

String EncryptValue(const TPropertyInfo& property, TCryptoAlgorithm algorithm, StringView value) {
  const String& setting = *property.EncryptedWith;
  return setting.empty()
             ? TCryptoUtils::EncryptString(algorithm, value)
             : TCryptoUtils::EncryptStringWithKey(algorithm, value, PassPhrase(setting));
}

String DecryptValue(const TPropertyInfo& property, TCryptoAlgorithm algorithm, StringView value) {
  const String& setting = *property.EncryptedWith;
  try {
    if (setting.empty()) return TCryptoUtils::DecryptString(algorithm, value);
    const String key = PassPhrase(setting);
    try {
      return TCryptoUtils::DecryptStringWithKey(algorithm, value, key);
    } catch (const ECryptoError&) {  // from before the project had another cipher
      return TCryptoUtils::DecryptStringWithKey(TCryptoAlgorithm::Blowfish, value, key);
    }
  } catch (const Exception&) {
    return {};
  }
}

}  // namespace Lumra
