// Documents of YAML and JSON beside the values that they were made from: those that the library
// writes, those that people and others write, and those that are edited. Where a text is no matter
// of this library alone, libyaml or jansson must read the same in it.
#include <jansson.h>
#include <yaml.h>

#include "Trials/DocumentScribe.h"

namespace Lumra {
namespace {

// What other libraries read.

class TOtherReader {
 public:
  // libyaml keeps a pointer to these bytes and takes no copy, so they must outlive Read(). The
  // callers here build the reader and call Read() in a single expression, which keeps even a
  // temporary string alive long enough.
  explicit TOtherReader(const std::string& bytes) {
    yaml_parser_initialize(&FParser);
    yaml_parser_set_input_string(&FParser, reinterpret_cast<const uint8_t*>(bytes.data()),
                                 bytes.size());
  }
  ~TOtherReader() { yaml_parser_delete(&FParser); }

  // Events before the first document are passed over, and the root node of that document is the
  // result. A stream that ends without a document gives a default node.
  TNode Read() {
    for (;;) {
      const TEvent event(FParser);
      if (event->type == YAML_DOCUMENT_START_EVENT) return ReadNode();
      if (event->type == YAML_STREAM_END_EVENT) return {};
    }
  }

 private:
  // Owns what libyaml allocated for one event and frees it at the end of the scope. A copy would
  // free the same memory twice, hence no copying. A parser error becomes an Exception, which
  // ToldBy turns into a refusal. libyaml counts lines from 0, so 1 is added.
  struct TEvent : yaml_event_t {
    explicit TEvent(yaml_parser_t& parser) {
      if (yaml_parser_parse(&parser, this)) return;
      throw Exception(Format(u"%s in line %d", FromUtf8(parser.problem ? parser.problem : "?"),
                             int(parser.problem_mark.line) + 1));
    }
    TEvent(const TEvent&) = delete;
    ~TEvent() { yaml_event_delete(this); }
    const yaml_event_t* operator->() const { return this; }
  };

  // libyaml gives null for an anchor or tag that is absent. Here that becomes an empty text.
  static std::string ToText(const uint8_t* text) {
    return text ? reinterpret_cast<const char*>(text) : "";
  }

  // Takes one event, and for a collection all events up to its end. The end of a collection comes
  // back as vtAlias, which stops the loop of the caller. That is unambiguous, because a real alias
  // is replaced by a copy of the node that its anchor names.
  TNode ReadNode() {
    const TEvent event(FParser);
    TNode node;
    std::string anchor;
    switch (event->type) {
      case YAML_ALIAS_EVENT:
        return FAnchors.at(ToText(event->data.alias.anchor));
      case YAML_SCALAR_EVENT: {
        const auto& scalar = event->data.scalar;
        anchor = ToText(scalar.anchor);
        node.Text = FromUtf8({reinterpret_cast<const char*>(scalar.value), scalar.length});
        // Quotes, a block style or a tag ending in ":str" make any scalar a text. A plain one is a
        // text only if HasMeaning denies it a meaning.
        const bool isText = scalar.style != YAML_PLAIN_SCALAR_STYLE || !HasMeaning(node.Text) ||
                            ToText(scalar.tag).ends_with(":str");
        const bool isNull = node.Text.empty() || node.Text == u"~" || SameText(node.Text, u"null");
        // What is neither text nor null becomes vtInteger, whatever kind of value it is, since
        // events carry no resolved type. The text stays in the node.
        node.Type = isText ? vtString : isNull ? vtNull : vtInteger;
        break;
      }
      case YAML_SEQUENCE_START_EVENT:
        anchor = ToText(event->data.sequence_start.anchor);
        node.Type = vtSequence;
        for (TNode item; (item = ReadNode()).Type != vtAlias;) node.Members.emplace_back(u"", item);
        break;
      case YAML_MAPPING_START_EVENT:
        anchor = ToText(event->data.mapping_start.anchor);
        node.Type = vtMapping;
        for (TNode key; (key = ReadNode()).Type != vtAlias;) {
          const TNode member = ReadNode();
          // A null key without text gets the name "~", so that it has the same name as a null key
          // written as "~".
          if (key.Type == vtNull && key.Text.empty()) key.Text = u"~";
          // Only a "<<" that was not read as text, and whose value is a mapping, merges. A quoted
          // "<<" is an ordinary key.
          if (key.Type == vtString || key.Text != u"<<" || member.Type != vtMapping) {
            node.Set(key.Text, member);
            continue;
          }
          for (const auto& [name, value] : member.Members) {
            // Keys that are already there win over merged ones: {a: 1, <<: {a: 2, b: 3}} gives a:
            // 1 and b: 3.
            if (!node.Find(name)) node.Set(name, value);
          }
        }
        break;
      default:
        node.Type = vtAlias;  // the end of a collection
    }
    // Recorded once the node is complete, so that an alias copies the whole collection. An anchor
    // that is used again replaces the earlier node, as YAML has it for the aliases that follow.
    if (!anchor.empty()) FAnchors[anchor] = node;
    return node;
  }

  yaml_parser_t FParser;
  std::map<std::string, TNode> FAnchors;
};

// Numbers, true and false all become vtInteger without a text, so a comparison with jansson can
// tell that there is such a value, but not which one.
TNode ToNode(const json_t* value) {
  switch (json_typeof(value)) {
    case JSON_OBJECT: {
      TNode node{vtMapping};
      const char* key;
      json_t* member;
      // The macro wants a pointer that is not const, though nothing is changed here.
      json_object_foreach(const_cast<json_t*>(value), key, member) {
        node.Members.emplace_back(FromUtf8(key), ToNode(member));
      }
      return node;
    }
    case JSON_ARRAY: {
      TNode node{vtSequence};
      for (size_t i = 0; i < json_array_size(value); ++i)
        node.Members.emplace_back(u"", ToNode(json_array_get(value, i)));
      return node;
    }
    case JSON_STRING:
      // The length is passed along because a string may hold a NUL, at which it would otherwise be
      // cut.
      return {vtString, FromUtf8({json_string_value(value), json_string_length(value)})};
    case JSON_NULL:
      return {};
    default:
      return {vtInteger};
  }
}

// The library's own documents.

TYAMLNativeValue ToNative(const TNode& node) {
  switch (node.Type) {
    case vtBoolean:
      return node.Text == u"true";
    case vtInteger:
      // An integer node whose text does not fit int64_t stands for the largest uint64_t. Edit for
      // lists uses the same rule, and the two must agree.
      if (const auto number = TextToNumber<int64_t>(node.Text)) return *number;
      return UINT64_MAX;
    case vtFloat:
      return std::strtod(ToUtf8(node.Text).c_str(), nullptr);
    case vtTimestamp: {
      TYAMLNativeValue value(TDateTime{}, true);
      value.Text = node.Text;
      return value;
    }
    default:
      return StringView(node.Text);
  }
}

// Declared ahead because lists and mappings fill one another.
void Fill(IYAMLMapping& mapping, const TNode& node);

void Fill(IYAMLSequence& list, const TNode& node) {
  for (const auto& [key, member] : node.Members) {
    if (member.Type == vtMapping) {
      Fill(*list.AddMapping(), member);
    } else if (member.Type == vtSequence) {
      Fill(*list.AddSequence(), member);
    } else {
      // ToNative gives the plain text of a null node, so the tag is what marks it as null.
      list.AddValue(ToNative(member), member.Type == vtNull ? u"!!null" : u"");
    }
  }
}

// An existing key gets the new value, which Edit needs when it picks a key that is already there.
void Set(IYAMLMapping& mapping, const String& key, const TNode& member) {
  if (member.Type == vtMapping) {
    Fill(*mapping.AddOrSetMapping(key), member);
  } else if (member.Type == vtSequence) {
    Fill(*mapping.AddOrSetSequence(key), member);
  } else if (member.Type == vtNull) {
    mapping.AddOrSetValue(key, u"", TYAMLTag());
  } else {
    mapping.AddOrSetValue(key, ToNative(member));
  }
}

void Fill(IYAMLMapping& mapping, const TNode& node) {
  for (const auto& [key, member] : node.Members) Set(mapping, key, member);
}

// Any root that is not a mapping is taken for a list, so callers must pass a collection.
Ref<IYAMLDocument> ToDocument(const TNode& root) {
  const auto document = root.Type == vtMapping ? TYAML::CreateMapping() : TYAML::CreateSequence();
  if (root.Type == vtMapping) {
    Fill(*document->AsMapping(), root);
  } else {
    Fill(*document->AsSequence(), root);
  }
  return document;
}

// Edits.

void Edit(IYAMLSequence& list, TNode& node, TMaker& maker, TChoices& choices) {
  TNode member = maker.Make(4);
  const bool isNew = node.Members.empty() || choices.OneIn(2);
  const int index = isNew ? 0 : int(choices.Below(uint32_t(node.Members.size())));
  if (isNew) {
    // A list of one member goes through Fill, which appends it whatever its type is.
    Fill(list, {vtSequence, {}, {{u"", member}}});
    node.Members.emplace_back(u"", member);
    return;
  }
  if (member.Type == vtNull) member = {vtString};  // which nothing sets
  const String& text = member.Text;
  switch (member.Type) {
    case vtMapping:
      list.SetObject(index, ToDocument(member)->AsMapping());
      break;
    case vtSequence:
      list.SetArray(index, ToDocument(member)->AsSequence());
      break;
    case vtBoolean:
      list.SetBool(index, text == u"true");
      break;
    case vtFloat:
      list.SetFloat(index, std::strtod(ToUtf8(text).c_str(), nullptr));
      break;
    case vtInteger:
      if (const auto number = TextToNumber<int64_t>(text)) {
        list.SetLong(index, *number);
      } else {
        list.SetULong(index, UINT64_MAX);
      }
      break;
    default:
      // Other types, such as timestamps, are set as strings, so the node must expect a string too.
      member.Type = vtString;
      list.SetString(index, text);
  }
  node.Members[index].second = member;
}

// Somewhere in the document.
void Edit(IYAMLValue& value, TNode& node, TMaker& maker, TChoices& choices) {
  const bool isMapping = node.Type == vtMapping;
  if (!node.Members.empty() && choices.OneIn(2)) {
    const int index = int(choices.Below(uint32_t(node.Members.size())));
    auto& [key, member] = node.Members[index];
    // A chosen member that is a scalar cannot be entered, so the edit then happens at this level.
    if (member.IsCollection()) {
      const auto inner = isMapping ? value.GetValue(key) : value.AsSequence()->GetItem(index);
      return Edit(*inner, member, maker, choices);
    }
  }
  if (choices.OneIn(10)) {
    value.AsCollection()->Clear();
    return node.Members.clear();
  }
  if (!isMapping) return Edit(*value.AsSequence(), node, maker, choices);
  const bool isNew = node.Members.empty() || choices.OneIn(2);
  const String key = isNew ? RandomText(choices) : choices.Of(node.Members).first;
  const TNode member = maker.Make(4);
  Set(*value.AsMapping(), key, member);
  node.Set(key, member);
}

void ChooseOptions(TYAMLEmitOptions& options, TChoices& choices) {
  static const TEncoding Encodings[] = {TEncoding::UTF8, TEncoding::ASCII, TEncoding::UTF16LE,
                                        TEncoding::UTF16BE};
  options.SetFormat(TYAMLOutputFormat(choices.Below(3)));
  options.SetBlockScalarStyle(TYAMLBlockScalarStyle(choices.Below(3)));
  if (choices.OneIn(4)) options.SetBlockChompingIndicator(TYAMLBlockChompingIndicator::bciKeep);
  // Half of the documents get an indent from 0 to 6, the others the usual 2.
  options.SetIndentSize(choices.OneIn(2) ? int(choices.Below(7)) : 2);
  options.SetQuoteStrings(choices.OneIn(5));
  options.SetEmitDocumentMarkers(choices.OneIn(5));
  options.SetEmitYAMLDirective(choices.OneIn(10));
  options.SetEmitExplicitNull(choices.OneIn(3));
  options.SetPrettyPrint(!choices.OneIn(3));
  options.SetEncoding(choices.Of(Encodings));
  // 1200 and 1201 are the code pages of UTF-16, little and big endian. These get a byte-order mark
  // each time, because libyaml recognises UTF-16 by that mark and takes anything else for UTF-8.
  const bool isWide =
      options.GetEncoding().GetCodePage() == 1200 || options.GetEncoding().GetCodePage() == 1201;
  options.SetWriteBOM(isWide || choices.OneIn(5));
}

// Trials.

struct TDifference {
  std::string Text;
};

void Expect(const String& read, const String& expected, StringView reader, StringView text) {
  if (read == expected) return;
  throw TDifference{
      ToUtf8(Format(u"%s\n  reads    %s\n  expected %s\n%s\n", reader, read, expected, text))};
}

// "refused: …" for what a reader does not take.
template <class F> String ToldBy(F read, TView view) {
  // A refusal becomes a text that is compared like any other, so an unexpected one appears in the
  // difference together with its message.
  try {
    return Tell(read(), view);
  } catch (const Exception& error) {
    return u"refused: " + error.GetMessage();
  }
}

// Half of a surrogate pair has no form in UTF-8, so it does not survive the way there and back.
// Callers then leave out the other libraries.
bool HasLoneSurrogate(const TNode& node) { return FromUtf8(ToUtf8(Tell(node))) != Tell(node); }

void CheckYAML(const Ref<IYAMLDocument>& document, const TNode& root) {
  TMemoryStream stream;
  TYAML::WriteToStream(document, stream);
  // Writing has left the position at the end, and loading starts from the position.
  stream.SetPosition(0);
  // Only for the message. Both readers get the bytes themselves, so the encoding and the mark are
  // tried as well.
  const String text = DecodeText(stream.GetBytes()).Text;
  const auto read = [&] { return ToNode(*TYAML::LoadFromStream(stream)->GetRoot()); };
  Expect(ToldBy(read, TView::Own), Tell(root), u"This library, what it has written,", text);
  if (HasLoneSurrogate(root)) return;
  const auto readByOthers = [&] { return TOtherReader(stream.GetBytes()).Read(); };
  Expect(ToldBy(readByOthers, TView::Others), Tell(root, TView::Others), u"libyaml", text);
}

TNode ReadJSON(StringView text) {
  const auto options = TYAML::CreateParserOptions();
  options->SetJSONMode(true);
  return ToNode(*TYAML::LoadFromString(text, options)->GetRoot());
}

TNode ReadJSONElsewhere(StringView text) {
  const std::string bytes = ToUtf8(text);
  json_error_t error;
  // DECODE_ANY admits a scalar as the root. INT_AS_REAL lets large integers through, such as
  // 18446744073709551615, which does not fit the signed integers of jansson. ALLOW_NUL admits a
  // NUL in strings, but not in keys, which is why TryDamagedJSON looks for that message.
  const std::unique_ptr<json_t, decltype(&json_decref)> value(
      json_loadb(bytes.data(), bytes.size(),
                 JSON_ALLOW_NUL | JSON_DECODE_INT_AS_REAL | JSON_DECODE_ANY, &error),
      json_decref);
  if (!value) throw Exception(FromUtf8(error.text));
  return ToNode(value.get());
}

// The expectation goes through ToJSON first, unlike in CheckYAML, as JSON lacks some of the types
// of YAML.
void CheckJSON(const Ref<IYAMLDocument>& document, const TNode& root) {
  const String text = TYAML::WriteToJSONString(document);
  Expect(ToldBy([&] { return ReadJSON(text); }, TView::Own), Tell(ToJSON(root)),
         u"This library, as JSON,", text);
  if (HasLoneSurrogate(root)) return;
  Expect(ToldBy([&] { return ReadJSONElsewhere(text); }, TView::Others),
         Tell(ToJSON(root), TView::Others), u"jansson", text);
}

// They may have moved. Those of an alias come again.
void CheckComments(const Ref<IYAMLDocument>& document, StringView source, int count) {
  const String text = document->ToYAMLString();
  for (int i = 1; i <= count; ++i) {
    // The full stop ends the number: "# comment1." is not found within "# comment12.".
    const String comment = u"# comment" + NumberToText(i) + u".";
    if (text.find(comment) != text.npos) continue;
    throw TDifference{ToUtf8(comment + u" is lost from\n" + String(source) + u"\nin\n" + text)};
  }
}

void Damage(String& text, TChoices& choices) {
  for (TRow row(choices, 2); row.HasMore();) {
    // The place may be the very end, where the piece is appended. From 0 to 4 characters give way
    // to it, so 0 is a pure insertion.
    const uint32_t place = choices.Below(uint32_t(text.size()) + 1);
    text.replace(place, choices.Below(5), choices.Of(Pieces));
  }
}

// What can still be read of it must be written as it was read. Only a day with something behind it
// may become a text.
void TryDamaged(String text, TChoices& choices) {
  Damage(text, choices);
  try {
    const auto document = TYAML::LoadFromString(text);
    ChooseOptions(*document->GetOptions(), choices);
    const String written = document->ToYAMLString();
    const auto read = [&] { return ToJSON(ToNode(*TYAML::LoadFromString(written)->GetRoot())); };
    // The damaged text has no model, so what was read from it is the expectation. A text that is
    // refused at the first reading ends the trial without complaint.
    Expect(ToldBy(read, TView::Own), Tell(ToJSON(ToNode(*document->GetRoot()))),
           u"This library, what it has written,", text + u"\nbecame\n" + written);
  } catch (const EYAMLParseException&) {
  }
}

// What one library refuses, both must.
void TryDamagedJSON(String text, TChoices& choices) {
  Damage(text, choices);
  // jansson gets UTF-8, where halves of characters are lost. Converting there and back first gives
  // both libraries the same characters.
  text = FromUtf8(ToUtf8(text));
  const String own = ToldBy([&] { return ReadJSON(text); }, TView::Others);
  const String other = ToldBy([&] { return ReadJSONElsewhere(text); }, TView::Others);
  const bool isRefused = own.starts_with(u"refused"),
             isRefusedElsewhere = other.starts_with(u"refused");
  if (isRefused && isRefusedElsewhere) return;
  // Comments, a byte-order mark, halves of characters, and what is valid but too much for jansson.
  const bool isOurs = text.find(u'#') != text.npos || text.starts_with(u'\xFEFF') ||
                      other.find(u"invalid Unicode") != other.npos ||
                      other.find(u"overflow") != other.npos ||
                      other.find(u"NUL byte") != other.npos;
  // If this library alone refuses, the two texts differ and Expect throws. If it reads the text,
  // the exceptions above skip the comparison; without one of them, a refusal by jansson or a
  // different value is a difference.
  if (isRefused || !isOurs) Expect(own, other, u"This library, where jansson is expected,", text);
}

// One trial: a random tree becomes a document, either through the interfaces or by way of a text
// from the scribe. The document then gets random options and edits, and must still match the tree
// when written as YAML and as JSON.
void TryDocument(TChoices& choices) {
  TMaker maker(choices);
  TNode root = maker.Make();
  root.Style = choices.Below(10000);
  Ref<IYAMLDocument> document;
  bool canEdit = true;
  if (choices.OneIn(2)) {
    document = ToDocument(root);
  } else {
    TScribe scribe;
    const String text = scribe.Write(root);
    // An alias lets several places share one node, while Edit changes a single place of the tree.
    // Such documents are therefore not edited.
    canEdit = !scribe.HasAliases();
    // libyaml comes first: if it does not find the tree in the text, the scribe is to blame and
    // not the library.
    if (!HasLoneSurrogate(root)) {
      const auto readByOthers = [&] { return TOtherReader(ToUtf8(text)).Read(); };
      Expect(ToldBy(readByOthers, TView::Others), Tell(root, TView::Others),
             u"libyaml, which tells that the trial is wrong,", text);
    }
    const auto read = [&] {
      // Kept for the checks below. If loading throws, ToldBy tells of a refusal and Expect ends
      // the trial, so an empty document goes no further.
      document = TYAML::LoadFromString(text);
      return ToNode(*document->GetRoot());
    };
    Expect(ToldBy(read, TView::Own), Tell(root), u"This library", text);
    CheckComments(document, text, scribe.GetCommentCount());
    if (choices.OneIn(3)) return TryDamaged(text, choices);
  }
  ChooseOptions(*document->GetOptions(), choices);
  if (canEdit) {
    // Each edit changes both the document and the tree, which the checks below compare.
    for (TRow row(choices, 3); row.HasMore();) Edit(*document->GetRoot(), root, maker, choices);
  }
  CheckYAML(document, root);
  CheckJSON(document, root);
  TryDamagedJSON(TYAML::WriteToJSONString(document), choices);
}

}  // namespace
}  // namespace Lumra

int main(int count, char** arguments) {
  using namespace Lumra;
  // A trial that gets through gives an empty text, a failed one its description. Exceptions
  // outside ToldBy, as from an edit or from writing, count as failures too.
  return RunTrials(count, arguments, 20000, [](TChoices& choices) -> std::string {
    try {
      TryDocument(choices);
      return {};
    } catch (const TDifference& difference) {
      return difference.Text;
    } catch (const Exception& error) {
      return ToUtf8(error.GetClassName() + u": " + error.GetMessage());
    }
  });
}
