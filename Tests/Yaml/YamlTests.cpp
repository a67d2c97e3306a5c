/*
 * Holds the YAML library to exact texts: a document is loaded or built, and what the library
 * writes is compared as YAML or as JSON on one line. Input is YAML or JSON, both read by
 * LoadFromString, and the YAML written here ends its lines with \r\n whatever the input had.
 * Failing paths are compared by the name and message of their exception.
 */
#include <gtest/gtest.h>

#include "Tests/Errors.h"
#include "Yaml/Yaml.h"

namespace Lumra {
namespace {

String ToCompactJSON(const Ref<IYAMLValue>& value) {
  const auto options = TYAML::CreateWriterOptions();
  options->SetPrettyPrint(false);
  return TYAML::WriteToJSONString(value, options);
}

String ToJSON(StringView yaml) { return ToCompactJSON(TYAML::LoadFromString(yaml)->GetRoot()); }

TEST(Yaml, KeepsTheFormOfADocument) {
  const auto document = TYAML::LoadFromString(
      u"name: demo\nitems:\n  - 1\n  - yes\n  - two words\nempty:\nref: {x: 1, y: [a, b]}\n");
  EXPECT_EQ(TYAML::WriteToString(document),
            u"name: demo\r\nitems:\r\n  - 1\r\n  - yes\r\n  - two words\r\nempty: \r\nref:\r\n"
            u"  x: 1\r\n  y:\r\n    - a\r\n    - b\r\n");
  EXPECT_EQ(ToCompactJSON(document->GetRoot()),
            u"{\"name\":\"demo\",\"items\":[1,true,\"two words\"],\"empty\":null,"
            u"\"ref\":{\"x\":1,\"y\":[\"a\",\"b\"]}}");
}

TEST(Yaml, KeepsNestedListsAndNulls) {
  // "Null" in quotes is a text beside a real null. It has to be written with quotes, or the way
  // back through ToJSON would give null for it.
  const StringView json = u"[[1,2],[3],null,{\"a\":null},\"Null\"]";
  const String yaml = TYAML::WriteToString(TYAML::LoadFromString(json));
  EXPECT_TRUE(yaml.starts_with(u"-\r\n  - 1\r\n  - 2\r\n-\r\n  - 3\r\n- \r\n")) << ToUtf8(yaml);
  EXPECT_EQ(ToJSON(yaml), json) << ToUtf8(yaml);
}

TEST(Yaml, QuotesWhatWouldBeReadAsSomethingElse) {
  const auto document = TYAML::CreateMapping();
  const StringView texts[] = {u"yes", u"123", u"a: b", u" x",  u"it's",
                              u"",    u"x<y", u"a\nb", u"TRUE"};
  // One letter per text, so the nine texts land under the keys a to i in the order of the array.
  char16_t key = u'a';
  for (const StringView text : texts) {
    document->AsMapping()->SetObjectString({&key, 1}, text);
    ++key;
  }
  EXPECT_EQ(TYAML::WriteToString(document),
            u"a: 'yes'\r\nb: '123'\r\nc: 'a: b'\r\nd: ' x'\r\ne: 'it''s'\r\nf: ''\r\ng: x<y\r\n"
            u"h: \"a\\nb\"\r\ni: 'TRUE'\r\n");
}

TEST(Yaml, FindsValuesByPath) {
  const auto document = TYAML::LoadFromString(
      u"{\"items\":[{\"n\":\"a\",\"price\":5},{\"n\":\"b\",\"price\":20},{\"n\":\"c\",\"price\":7."
      u"5}]}");
  const auto find = [&](StringView path) { return ToCompactJSON(document->Query(path)); };
  EXPECT_EQ(find(u"$.items[?(@.price < 10)].n"), u"[\"a\",\"c\"]");
  // A slice may count from the end, and -2: takes the last two of three, while a single negative
  // index throws.
  EXPECT_EQ(find(u"$.items[-2:].n"), u"[\"b\",\"c\"]");
  EXPECT_EQ(find(u"$..n"), u"[\"a\",\"b\",\"c\"]");
  EXPECT_EQ(MessageOf([&] { find(u"$.items[-1]"); }),
            u"EYAMLPathError: Negative array index in YAML path not allowed.");
  EXPECT_EQ(MessageOf([&] { find(u"items"); }),
            u"EYAMLPathError: A YAML path must start with a root ($) operator.");
  const auto items = document->AsMapping()->GetArray(u"items");
  EXPECT_EQ(items->GetItem(0)->GetParent(), items);
}

}  // namespace
}  // namespace Lumra
