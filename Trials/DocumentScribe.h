/*
 * Turns a TNode tree into YAML text, choosing at random among several forms for the same value.
 * Write sets the start and hands the root to WriteValue, which calls itself through WriteLines and
 * WriteBrackets and ends in WriteScalar. The draws come from the Style of the node at hand, so a
 * tree with the same styles gives the same text. FText grows from front to back, and FIsAtStart
 * tells the next piece whether it needs a blank before it.
 */
#pragma once

#include "Trials/DocumentValues.h"

namespace Lumra {

/// Writes documents as people may.
class TScribe {
 public:
  // The text, counts and anchors are not reset, so one scribe writes one document. The root gets
  // indent -1, which lets its members begin in column 0.
  String Write(const TNode& root) {
    const TStyle style(*this, root);
    if (FStyle->OneIn(10)) FText += u"\uFEFF";
    if (FStyle->OneIn(10)) FLineBreak = u"\r\n";
    if (FStyle->OneIn(10)) FText += u"%YAML 1.1" + FLineBreak + u"---" + FLineBreak;
    FIsAtStart = true;
    WriteValue(root, -1, TPlace::Root);
    if (!FIsAtStart && !FStyle->OneIn(5)) EndLine();
    return FText;
  }

  int GetCommentCount() const { return FCommentCount; }
  /// An alias is the very value that has the anchor.
  bool HasAliases() const { return FHasAliases; }

 private:
  enum class TPlace { Root, Key, Item, Flow };
  static constexpr int NoFolding = -1;

  /// While a member is written. Each has its own, so that those of others stay when it is left out.
  class TStyle {
   public:
    // Puts the node's own choices in force until the end of the scope, then the outer ones again.
    // With Style 0 every draw is 0, so the OneIn calls here are false and the plainest form comes
    // out.
    TStyle(TScribe& scribe, const TNode& node)
        : FScribe(scribe), FOuter(scribe.FStyle), FChoices(node.Style) {
      scribe.FStyle = &FChoices;
    }
    ~TStyle() { FScribe.FStyle = FOuter; }

   private:
    TScribe& FScribe;
    TChoices* const FOuter;
    TChoices FChoices;
  };

  void Add(StringView text) {
    FText += text;
    FIsAtStart = false;
  }
  void AddComment() { Add(u"# comment" + NumberToText(++FCommentCount) + u"."); }
  void SetOff() {
    if (!FIsAtStart) Add(String(1 + FStyle->OneIn(10), u' '));
  }
  void EndLine() {
    FText += FLineBreak;
    FIsAtStart = true;
  }

  // Ends the line under way, perhaps with a comment, and may add comment lines or empty ones
  // before the indentation. FIsAtStart is true afterwards, so what follows adds no blank of its
  // own.
  void BeginLine(int indent) {
    if (!FIsAtStart) {
      if (FStyle->OneIn(10)) {
        Add(u" ");
        AddComment();
      }
      EndLine();
    }
    while (FStyle->OneIn(12)) {
      if (FStyle->OneIn(2)) {
        FText.append(indent, u' ');
        AddComment();
        EndLine();
      } else if (!FKeepsLines) {
        EndLine();
      }
    }
    FKeepsLines = false;
    FText.append(indent, u' ');
  }

  // Within brackets.
  void AddGap(int indent) {
    if (FStyle->OneIn(8)) {
      BeginLine(indent + 1 + int(FStyle->Below(3)));
    } else if (FStyle->OneIn(4)) {
      Add(u" ");
    }
  }

  void WriteValue(const TNode& node, int indent, TPlace place) {
    const String told = Tell(node);
    // Values with equal Tell texts are interchangeable, so a later one can point to an anchored
    // earlier one. An alias takes neither an anchor nor a tag, hence the return.
    if (const auto known = FAnchors.find(told); known != FAnchors.end() && FStyle->OneIn(2)) {
      SetOff();
      FHasAliases = true;
      return Add(u"*" + known->second);
    }
    String anchor;
    if (FStyle->OneIn(6)) {
      anchor = u"a" + NumberToText(++FAnchorCount);
      SetOff();
      Add(u"&" + anchor);
    }
    // Without a tag, days of other years are texts.
    const bool isFarDay = node.Type == vtTimestamp && (node.Text < u"0100" || node.Text >= u"2401");
    // The years compare as text because a date begins with four digits: 0099 and 2401 are far,
    // 0100 and 2400 are not. A far day must have its tag.
    const StringView tag = node.Type == vtString     ? u"!!str"
                           : node.Type == vtMapping  ? u"!!map"
                           : node.Type == vtSequence ? u"!!seq"
                           : isFarDay                ? u"!!timestamp"
                                                     : u"";
    const bool hasTag = isFarDay || (!tag.empty() && FStyle->OneIn(15));
    if (hasTag) {
      SetOff();
      Add(tag);
    }
    // An anchor or tag on the line of a first key would belong to that key, so a collection
    // written in lines must then begin on a new one.
    const bool hasProperty = hasTag || !anchor.empty();
    if (!node.IsCollection()) {
      WriteScalar(node, indent, place, false);
    } else if (place == TPlace::Flow || node.Members.empty() || FStyle->OneIn(4)) {
      SetOff();
      WriteBrackets(node, indent);
    } else {
      WriteLines(node, indent, place, hasProperty);
    }
    if (anchor.empty()) return;
    // Noted after the value is written, so nothing inside it can refer to it. A later anchor for
    // an equal value replaces the earlier one.
    FAnchors[told] = anchor;
    if (node.Type == vtMapping) FMappings[anchor] = node;
  }

  void WriteLines(const TNode& node, int indent, TPlace place, bool hasProperty) {
    const bool isMapping = node.Type == vtMapping;
    const bool isBeside = place == TPlace::Item && !hasProperty && !FStyle->OneIn(5);
    int inner = indent + 1 + int(FStyle->Below(4));
    if (isBeside) {
      // With indent 2 and a draw of 0, inner is 4: the dash is in column 2, one blank follows, and
      // the first member begins in column 4, as the others will.
      inner = indent + 2 + int(FStyle->Below(3));
      FText.append(inner - indent - 1, u' ');
    } else if (!isMapping && place == TPlace::Key && FStyle->OneIn(2)) {
      // A list may stand in the column of its key, as the dashes set it apart; the keys of a
      // mapping there would join the outer mapping.
      inner = indent;
    }
    size_t merged = isMapping ? WriteMerge(node, inner, isBeside) : 0;
    for (const auto& [key, member] : node.Members) {
      if (merged > 0 && merged--) continue;
      const TStyle style(*this, member);
      const bool isFirst = &key == &node.Members[0].first;
      if (!isFirst || !isBeside) BeginLine(inner);
      FIsAtStart = false;
      if (!isMapping) {
        // Alone in a document, a dash is a text to this library.
        const bool isAlone = place == TPlace::Root && node.Members.size() == 1;
        Add(isAlone && member.Type == vtNull ? u"- ~" : u"-");
        if (!isAlone || member.Type != vtNull) WriteValue(member, inner, TPlace::Item);
      } else if (key.size() > 500 || FStyle->OneIn(15)) {
        Add(u"?");
        // A null has the key "~" there, with or without a text.
        const bool isMissing = key == u"~" && FStyle->OneIn(2);
        // The key "null" is passed as if it were no key, which makes CanBePlain refuse it: plain,
        // it would be read as a null and come back as "~".
        if (!isMissing) WriteScalar({vtString, key}, inner, TPlace::Item, key != u"null");
        BeginLine(inner);
        Add(u":");
        WriteValue(member, inner, TPlace::Item);
      } else {
        FIsAtStart = true;  // without a blank before it
        WriteScalar({vtString, key}, inner, TPlace::Key, true);
        Add(FStyle->OneIn(10) ? u" :" : u":");
        WriteValue(member, inner, TPlace::Key);
      }
    }
  }

  // Takes the first members from a mapping that has no others. How many these are.
  size_t WriteMerge(const TNode& node, int indent, bool isBeside) {
    // The known mapping must match the beginning of this one in keys, values and order. With {a:
    // 1, b: 2} under a1, {a: 1, b: 2, c: 3} gets "<<: *a1", and WriteLines passes over 2 members
    // and goes on with c.
    for (const auto& [anchor, known] : FMappings) {
      const size_t count = known.Members.size();
      if (count == 0 || count > node.Members.size() || FStyle->OneIn(4)) continue;
      const auto isSame = [](const auto& a, const auto& b) {
        return a.first == b.first && Tell(a.second) == Tell(b.second);
      };
      if (!std::equal(known.Members.begin(), known.Members.end(), node.Members.begin(), isSame)) {
        continue;
      }
      if (!isBeside) BeginLine(indent);
      FHasAliases = true;
      Add(u"<<: *" + anchor);
      return count;
    }
    return 0;
  }

  void WriteBrackets(const TNode& node, int indent) {
    const bool isMapping = node.Type == vtMapping;
    Add(isMapping ? u"{" : u"[");
    for (const auto& [key, member] : node.Members) {
      const TStyle style(*this, member);
      if (&key != &node.Members[0].first) Add(u",");
      AddGap(indent);
      if (isMapping) {
        WritePair(key, member, indent);
      } else if (member.Type == vtMapping && member.Members.size() == 1 && FStyle->OneIn(4)) {
        WritePair(member.Members[0].first, member.Members[0].second, indent);
      } else {
        FIsAtStart = true;
        WriteValue(member, indent, TPlace::Flow);
      }
      AddGap(indent);
    }
    if (!node.Members.empty() && FStyle->OneIn(10)) Add(u",");
    Add(isMapping ? u"}" : u"]");
  }

  void WritePair(const String& key, const TNode& member, int indent) {
    if (key.size() > 500 || FStyle->OneIn(20)) Add(u"? ");
    FIsAtStart = true;
    WriteScalar({vtString, key}, indent, TPlace::Flow, true);
    Add(u":");
    WriteValue(member, indent, TPlace::Flow);
    if (member.Type == vtNull) Add(u" ");
  }

  // Scalars.

  void WriteScalar(const TNode& node, int indent, TPlace place, bool isKey) {
    if (node.Type == vtString) return WriteText(node.Text, indent, place, isKey);
    static constexpr StringView Nulls[] = {u"", u"~", u"null"},
                                Trues[] = {u"true", u"True", u"yes"},
                                Falses[] = {u"false", u"off", u"NO"};
    // Within brackets a null is spelled out; elsewhere it may be no text at all, and then not even
    // a blank is added.
    const StringView text = node.Type == vtNull
                                ? (place == TPlace::Flow ? u"null" : FStyle->Of(Nulls))
                            : node.Type != vtBoolean ? StringView(node.Text)
                            : node.Text == u"true"   ? FStyle->Of(Trues)
                                                     : FStyle->Of(Falses);
    if (text.empty()) return;
    SetOff();
    // The float 5 would be read back as an integer, so it becomes 5.0. The test for n finds nan
    // and inf, which YAML writes with a dot.
    if (node.Type == vtFloat && DoesNotLookLikeFloat(text)) return Add(String(text) + u".0");
    if (node.Type == vtFloat && text.find(u'n') != text.npos) {
      return Add(text == u"nan" ? u".nan" : text == u"inf" ? u".inf" : u"-.Inf");
    }
    // Nine digits at most fit an int, so the conversion for the hexadecimal form loses nothing:
    // 255 becomes 0xff.
    if (node.Type == vtInteger && text.size() < 10 && text[0] != u'-') {
      if (FStyle->OneIn(10)) return Add(Format(u"0x%x", int(*TextToNumber<int64_t>(text))));
      if (FStyle->OneIn(10)) return Add(u"+" + String(text));
    }
    Add(text);
  }

  static bool DoesNotLookLikeFloat(StringView text) {
    return text.find_first_of(u".en") == text.npos;
  }

  static bool IsPrintable(char16_t c) {
    return c >= u' ' && c != 0x7F && (c < 0x80 || c > 0xA0) && c != 0x2028 && c != 0x2029 &&
           c != 0xFEFF && c < 0xFFFE;
  }

  static bool HasLoneSurrogates(StringView text) { return FromUtf8(ToUtf8(text)) != text; }

  void WriteText(const String& text, int indent, TPlace place, bool isKey) {
    const bool isPrintable = !HasLoneSurrogates(text) && std::ranges::all_of(text, [](char16_t c) {
      return IsPrintable(c) || c == u'\n' || c == u'\t';
    });
    const bool isInBrackets = place == TPlace::Flow;
    if (isPrintable && !isKey && !isInBrackets && FStyle->OneIn(3) &&
        text.find_first_not_of(u"\n \t") != text.npos) {
      return WriteBlock(text, std::max(indent, 0));
    }
    SetOff();
    const int inner = isKey ? NoFolding : std::max(indent, 0) + 1 + int(FStyle->Below(3));
    // Plain and single-quoted texts have no escapes, so each line break must be one that folding
    // can give back: "a\nb" passes, "a\n\nb" and "a\n" do not. What fails here goes into double
    // quotes.
    bool canFold = isPrintable;
    for (size_t i = 0; i < text.size(); ++i)
      canFold &= text[i] != u'\n' || (!isKey && CanFoldAt(text, i));
    if (canFold && !FStyle->OneIn(4) && CanBePlain(text, isInBrackets, isKey))
      return WriteFolded(text, inner, {});
    if (canFold && FStyle->OneIn(2)) {
      Add(u"'");
      WriteFolded(text, inner, u"'");
      return Add(u"'");
    }
    Add(u"\"");
    for (size_t i = 0; i < text.size(); ++i) WriteEscaped(text, i, inner);
    Add(u"\"");
  }

  // Unlike BeginLine it adds no comment, which would become part of the text here.
  void BeginInnerLine(int indent) {
    EndLine();
    FText.append(indent, u' ');
  }

  // Whether a blank can be a line break, or a line break an empty line.
  static bool CanFoldAt(const String& text, size_t i) {
    // Folding drops blanks around a break, so the neighbours must not be blanks or breaks, and "#"
    // at the start of a line could begin a comment.
    if (i == 0 || i + 1 == text.size() || (text[i] != u' ' && text[i] != u'\n')) return false;
    const StringView others = u" \t\n#";
    return others.find(text[i - 1]) == others.npos && others.find(text[i + 1]) == others.npos;
  }

  void WriteFolded(const String& text, int inner, StringView doubled) {
    for (size_t i = 0; i < text.size(); ++i) {
      // A single break reads as a blank, so a line break in the text needs an empty line. For a
      // key inner is -1, but WriteText lets no key with a line break come here.
      if (text[i] == u'\n') {
        EndLine();
        BeginInnerLine(inner);
      } else if (inner != NoFolding && CanFoldAt(text, i) && FStyle->OneIn(5)) {
        BeginInnerLine(inner);
      } else {
        Add({&text[i], 1});
        if (doubled == StringView(&text[i], 1)) Add(doubled);
      }
    }
  }

  void WriteEscaped(const String& text, size_t& i, int inner) {
    static constexpr std::pair<char16_t, StringView> Letters[] = {{u'\n', u"\\n"},  {u'\t', u"\\t"},
                                                                  {u'\r', u"\\r"},  {u'"', u"\\\""},
                                                                  {u'\\', u"\\\\"}, {0x85, u"\\N"}};
    const char16_t c = text[i];
    const bool canFold = inner != NoFolding && CanFoldAt(text, i);
    // A backslash at the end of a line joins it to the next with nothing between. It is not put
    // before a blank, as blanks that begin a line are dropped.
    if (inner != NoFolding && !canFold && !IsBlank(c) && FStyle->OneIn(50)) {
      Add(u"\\");
      BeginInnerLine(inner);
    }
    const auto letter = std::ranges::find(Letters, c, &std::pair<char16_t, StringView>::first);
    const bool isPair = IsHighSurrogate(c) && i + 1 < text.size() && IsLowSurrogate(text[i + 1]);
    const bool isAlone = !isPair && (IsHighSurrogate(c) || IsLowSurrogate(c));
    if (canFold && FStyle->OneIn(5)) {
      if (c == u'\n') EndLine();
      BeginInnerLine(inner);
    } else if (letter != std::end(Letters)) {
      Add(letter->second);
    } else if (isPair) {
      // Both halves go out together, and i is moved on so that the loop of the caller does not see
      // the second.
      Add(StringView(text).substr(i++, 2));
    } else if (isAlone || !IsPrintable(c) || FStyle->OneIn(30)) {
      Add(Format(u"\\u%.4x", int(c)));
    } else {
      Add({&c, 1});
    }
  }

  static bool CanBePlain(const String& text, bool isInBrackets, bool isKey) {
    if (text.empty() || IsBlank(text.front()) || IsBlank(text.back())) return false;
    if (text == u"<<" || (!isKey && HasMeaning(text))) return false;  // other keys are texts
    if (StringView(u",[]{}#&*!|>'\"%@`").find(text[0]) != StringView::npos) return false;
    if (StringView(u"-?:").find(text[0]) != StringView::npos) return false;
    // With these any text is a number or a date to this library.
    for (const StringView prefix : {u"0b", u"0o", u"0x", u"2024-01-15T10:20:"}) {
      if (!isKey && text.starts_with(prefix)) return false;
    }
    if (text.starts_with(u"...") || text.ends_with(u':')) return false;
    if (isInBrackets && text.find_first_of(u",[]{}?:") != text.npos) return false;
    for (const StringView mark : {u": ", u":\t", u":\n", u" #", u"\t#"}) {
      if (text.find(mark) != text.npos) return false;
    }
    return true;
  }

  // Literal, or folded when no line begins with a blank.
  void WriteBlock(const String& text, int indent) {
    // For "a\n\n" end is 1 and breaks is 2. The mark after "|" or ">" follows from breaks: "-" for
    // none, nothing for one, "+" for more.
    const size_t end = text.find_last_not_of(u'\n') + 1, breaks = text.size() - end;
    std::vector<StringView> lines = SplitAt(StringView(text).substr(0, end), u'\n');
    const auto isIndented = [](StringView line) { return !line.empty() && IsBlank(line[0]); };
    // Lines that begin with a blank are not folded by a reader, so the doubling of breaks below
    // would be wrong for them.
    const bool isFolded = std::ranges::none_of(lines, isIndented) && FStyle->OneIn(2);
    const int inner = 1 + int(FStyle->Below(4));
    SetOff();
    Add(isFolded ? u">" : u"|");
    // The first line tells the indentation unless it begins with blanks.
    if (isIndented(lines[0]) || lines[0].empty() || FStyle->OneIn(10)) Add(NumberToText(inner));
    if (breaks == 0) Add(u"-");
    if (breaks > 1) Add(u"+");
    EndLine();
    bool isFirst = true;
    for (const StringView line : lines) {
      // One break would read as a blank, so a further line of text gets an empty one before it.
      // Empty lines at the front are not folded, hence isFirst lasts through them.
      if (isFolded && !isFirst && !line.empty()) EndLine();
      isFirst &= line.empty();
      if (!line.empty()) FText.append(indent + inner, u' ').append(line);
      EndLine();
    }
    for (size_t i = 1; i < breaks; ++i) EndLine();
    FKeepsLines = breaks > 1;
  }

  TChoices* FStyle = nullptr;  // how the value under way is written
  String FText, FLineBreak = u"\n";
  bool FIsAtStart = true;    // of a line, or of what needs no blank before it
  bool FKeepsLines = false;  // an empty line would belong to the text before it
  int FCommentCount = 0, FAnchorCount = 0;
  bool FHasAliases = false;
  std::map<String, String> FAnchors;  // of values, by what they tell
  std::map<String, TNode> FMappings;  // by their anchors
};

}  // namespace Lumra
