#include <gtest/gtest.h>

#include "Lumra/Core/Toolbox/StringTokeniser.h"
#include "Tests/Errors.h"

namespace Lumra {
namespace {

TEST(StringTokeniser, WalksOverAText) {
  TStringTokeniser tokens(u"  name = value; rest");
  EXPECT_EQ(tokens.SkipToToken(u'='), u"name ");
  EXPECT_EQ(tokens.SkipToToken(u'='), u"");
  EXPECT_EQ(tokens.PeekNextToken(), u' ');
  EXPECT_EQ(tokens.NextToken(), u' ');
  EXPECT_EQ(tokens.SkipToToken(u",;", true), u" value");
  EXPECT_EQ(tokens.GetPosition(), 15);
  EXPECT_EQ(tokens.RemainingString(), u"; rest");
  EXPECT_EQ(tokens.SkipToToken(u",;"), u"");
  EXPECT_EQ(MessageOf([&] { tokens.CheckToken(u';'); }),
            u"Exception: Expected: ; but found :  ");  // it looks at the next one
  EXPECT_EQ(tokens.SkipToEOL(), u"rest");
  EXPECT_TRUE(tokens.EOL());
  EXPECT_EQ(tokens.NextToken(), 0);
  EXPECT_EQ(tokens.SkipToToken(u'x') + tokens.SkipToToken(u"x") + tokens.SkipToEOL(), u"");
}

TEST(StringTokeniser, PassesAText) {
  TStringTokeniser tokens(u"a-->b-->c");
  EXPECT_EQ(tokens.SkipToString(u"-->"), u"a");
  EXPECT_EQ(tokens.SkipToString(u"-->", true), u"b-->");
  EXPECT_EQ(tokens.Token(), u'c');
  EXPECT_EQ(tokens.SkipToString(u"-->"), u"");
  EXPECT_TRUE(tokens.EOL());
}

}  // namespace
}  // namespace Lumra
