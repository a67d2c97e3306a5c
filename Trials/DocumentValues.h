/*
 * Makes random value trees and brings values to forms that can be compared. TMaker builds a TNode
 * tree from a TChoices, with the Random functions for its scalars; ToNode makes the same kind of
 * tree from what the library has read. Tell turns either into one string for the comparison, and
 * ToJSON first replaces what JSON cannot hold. Scalars are kept as text, so both sides must spell
 * a value the same way, which ToText sees to for floats.
 */
#pragma once

#include <regex>

#include "Lumra/Base/Format.h"
#include "Lumra/Yaml/Yaml.h"
#include "Trials/Choices.h"

namespace Lumra {

using enum TYAMLValueType;

// Values.

struct TNode {
  TYAMLValueType Type = vtNull;
  String Text;                                      // of a scalar
  std::vector<std::pair<String, TNode>> Members{};  // of a list, without keys
  uint32_t Style = 0;                               // chooses how people may write it

  bool IsCollection() const { return Type == vtSequence || Type == vtMapping; }
  TNode* Find(const String& key) {
    const auto found = std::ranges::find(Members, key, &std::pair<String, TNode>::first);
    return found == Members.end() ? nullptr : &found->second;
  }
  /// Of a mapping.
  void Set(const String& key, const TNode& value) {
    if (TNode* const member = Find(key)) {
      *member = value;
    } else {
      Members.emplace_back(key, value);
    }
  }
};

// Marks of YAML, parts of numbers and odd characters, which joined at random give texts that a
// reader may take for something else, such as "0x" and "5". The first piece is a plain letter, as
// choice 0 takes it.
constexpr StringView Pieces[] = {
    u"a",     u"b c",  u"key",  u"ß",          u" ",      u":",       u": ",       u" #",   u"#",
    u"-",     u"- ",   u"? ",   u"?",          u"\n",     u"\n\n",    u"'",        u"\"",   u"\\",
    u"{",     u"}",    u"[",    u"]",          u",",      u"|",       u">",        u"&",    u"*x",
    u"!t",    u"%",    u"@",    u"`",          u"---",    u"...",     u"true",     u"No",   u"~",
    u"null",  u"1",    u"0x",   u"_",          u".",      u"5",       u"e",        u"+",    u"0o7",
    u"12:30", u"<<",   u"=",    u"2024-01-15", u"T10:20", u"\t",      u"\r",       u"\r\n", u"\x01",
    u"\x7F",  u"\x85", u"\xA0", u"\u2028",     u"\uFEFF", u"\uFFFE",  u"\xDFFF",   u"日本", u"😀",
    u".inf",  u"y",    u"/",    u"https://h/", u"$HOME",  u"a=b;c=d", u"<a b='c'>"};

inline String RandomText(TChoices& choices) {
  String text;
  for (TRow row(choices, 2); row.HasMore();) text += choices.Of(Pieces);
  // Up to 1499 letters, enough to pass the 500 above which TScribe writes a key with "?".
  if (choices.OneIn(50)) text += String(choices.Below(1500), u'x') + u" y";
  return text;
}

inline String RandomInteger(TChoices& choices) {
  static constexpr StringView Limits[] = {u"0",
                                          u"-1",
                                          u"2147483648",
                                          u"-2147483648",
                                          u"9223372036854775807",
                                          u"-9223372036854775808",
                                          u"18446744073709551615"};
  return choices.OneIn(2) ? String(choices.Of(Limits)) : NumberToText(choices.Below(100000));
}

inline String ToText(double number) {
  char text[40];
  // Seventeen digits are enough to read the same double back, and adding 0.0 turns -0.0 into 0.
  std::snprintf(text, sizeof text, "%.17g", number + 0.0);
  return FromUtf8(text);
}

inline String RandomFloat(TChoices& choices) {
  static constexpr double Limits[] = {0,
                                      0.5,
                                      1e15,
                                      -1e22,
                                      1e100,
                                      5e-324,
                                      1.25e-7,
                                      1.0 / 3,
                                      HUGE_VAL,
                                      -HUGE_VAL,
                                      NAN,
                                      1e15 + 1,
                                      1.79769313486231e308,
                                      2.2250738585072014e-308};
  // Division by 128 is exact in binary, so these have short decimal forms, such as 0.0078125 for
  // 1.
  return ToText(choices.OneIn(2) ? choices.Of(Limits) : choices.Below(1000000) / 128.0);
}

inline String RandomDate(TChoices& choices) {
  const int year = choices.OneIn(4) ? int(choices.Below(9999)) + 1 : 2024;
  // Day 28 exists in each month, so no date is invalid. The year is filled to four digits, which
  // TScribe relies on when it compares years as text.
  String text = Format(u"%.4d-%.2d-%.2dT%.2d:%.2d:%.2d", year, int(choices.Below(12)) + 1,
                       int(choices.Below(28)) + 1, int(choices.Below(24)), int(choices.Below(60)),
                       int(choices.Below(60)));
  if (choices.OneIn(3)) text += Format(u".%.3d", int(choices.Below(999)) + 1);
  return text + u"Z";
}

inline TNode RandomScalar(TChoices& choices) {
  // A draw of 0 gives a null, the simplest value; 5, 6 and 7 all give a text.
  switch (choices.Below(8)) {
    case 0:
      return {};
    case 1:
      return {vtBoolean, choices.OneIn(2) ? u"true" : u"false"};
    case 2:
      return {vtInteger, RandomInteger(choices)};
    case 3:
      return {vtFloat, RandomFloat(choices)};
    case 4:
      return {vtTimestamp, RandomDate(choices)};
    default:
      return {vtString, RandomText(choices)};
  }
}

// Makes values of which some come again, whole or as the beginning of a mapping.
class TMaker {
 public:
  explicit TMaker(TChoices& choices) : FChoices(choices) {}

  TNode Make(int depth = 0) {
    // From depth 5 on the draw is below 3 and a scalar follows, which ends the recursion. The root
    // is a collection whatever is drawn: 4 makes a list, the rest a mapping.
    const uint32_t kind = FChoices.Below(depth < 5 ? 5 : 3);
    if (kind < 3 && depth > 0) return RandomScalar(FChoices);
    TNode node{kind == 4 ? vtSequence : vtMapping};
    if (FChoices.OneIn(10) && !FMade.empty()) {
      // A copy of an earlier collection, which may be of the other type. A list comes back whole,
      // while a mapping can get further members behind the old ones, the case that WriteMerge of
      // TScribe looks for.
      node = FChoices.Of(FMade);
      if (node.Type == vtSequence) return node;
    }
    for (TRow row(FChoices, FChoices.OneIn(20) ? 20 : 2); row.HasMore();) {
      const String key = node.Type == vtMapping ? RandomText(FChoices) : String();
      TNode member = Make(depth + 1);
      member.Style = FChoices.Below(10000);
      if (node.Type == vtSequence || !node.Find(key)) node.Members.emplace_back(key, member);
    }
    FMade.push_back(node);
    return node;
  }

 private:
  TChoices& FChoices;
  std::vector<TNode> FMade;
};

// What is compared.

// What another library may know of a scalar: whether it is a text.
enum class TView { Own, Others };

inline void Tell(const TNode& node, TView view, String& told) {
  // Style is left out, so values that differ just in how they are written tell the same. The
  // integer 5 tells "5" and the float "5 float"; for Others both are "value".
  if (node.IsCollection()) {
    told += node.Type == vtMapping ? u'{' : u'[';
    for (const auto& [key, member] : node.Members) {
      if (node.Type == vtMapping) told += u"\"" + key + u"\": ";
      Tell(member, view, told);
      told += u", ";
    }
    told += node.Type == vtMapping ? u'}' : u']';
  } else if (node.Type == vtString) {
    told += u"\"" + node.Text + u"\"";
  } else if (node.Type == vtNull) {
    told += u"null";
  } else if (view == TView::Others) {
    told += u"value";
  } else {
    told += node.Text;
    if (node.Type == vtFloat) told += u" float";
  }
}

inline String Tell(const TNode& node, TView view = TView::Own) {
  String told;
  Tell(node, view, told);
  return told;
}

// What JSON has no form for.
inline TNode ToJSON(TNode node) {
  if (node.Type == vtTimestamp) node.Type = vtString;
  // Of the texts that ToText gives, those of nan and the infinities have an n. They become null.
  if (node.Type == vtFloat && node.Text.find(u'n') != String::npos) return {};
  for (auto& member : node.Members) member.second = ToJSON(member.second);
  return node;
}

// As the library sees it.
inline TNode ToNode(IYAMLValue& value) {
  TNode node{value.GetValueType(), value.AsString()};
  if (value.IsMapping()) {
    const auto mapping = value.AsMapping();
    for (int i = 0; i < mapping->GetCount(); ++i) {
      const String key = mapping->GetKey(i);
      node.Members.emplace_back(key, ToNode(*mapping->GetValue(key)));
    }
  } else if (value.IsSequence() || value.IsSet()) {
    const auto list = Supports<IYAMLSequence>(&value);
    node.Type = vtSequence;
    for (int i = 0; i < list->GetCount(); ++i)
      node.Members.emplace_back(String(), ToNode(*list->GetItem(i)));
  } else if (value.IsBoolean()) {
    node.Text = value.AsBoolean() ? u"true" : u"false";
  } else {
    try {
      // Numbers are spelled anew, in the way the random ones are, so that 0x10 and 16 compare
      // equal. If the conversion throws, Text stays what AsString gave.
      if (value.IsFloat()) node.Text = ToText(value.AsFloat());
      if (value.IsInteger()) node.Text = NumberToText(value.AsInteger());
    } catch (const Exception&) {
      // A number that is too large remains as it was written.
    }
  }
  return node;
}

// Whether some reader takes the text for something else.
inline bool HasMeaning(const String& text) {
  // The whole text must match. The first alternative is empty, so an empty text has a meaning too,
  // and so has 12:30, which YAML 1.1 reads as a number in base 60.
  static const std::regex pattern(
      "|~|null|Null|NULL|=|<<|y|Y|n|N|(yes|no|on|off|true|false)|Yes|YES|No|NO|On|ON|Off|OFF|"
      "True|TRUE|False|FALSE|[-+]?(0b[01_]+|0o?[0-7_]+|0x[0-9a-fA-F_]+|[0-9][0-9_]*)|"
      "[-+]?[1-9][0-9_]*(:[0-5]?[0-9])+(\\.[0-9_]*)?|"
      "[-+]?([0-9][0-9_]*(\\.[0-9_]*)?|\\.[0-9][0-9_]*)([eE][-+]?[0-9]+)?|"
      "[-+]?\\.(inf|Inf|INF)|\\.(nan|NaN|NAN)|[0-9]{4}-[0-9][0-9]?-[0-9][0-9]?"
      "(([Tt]|[ \t]+)[0-9][0-9]?:[0-9]{2}(:[0-9]{2}(\\.[0-9]*)?)?"
      "([ \t]*(Z|[-+][0-9][0-9]?(:[0-9]{2})?))?)?",
      std::regex::optimize);
  return text.size() < 60 && std::regex_match(ToUtf8(text), pattern);
}

}  // namespace Lumra
