#include <gtest/gtest.h>

#include "Lumra/Core/Toolbox/Sets.h"
#include "Lumra/Core/Utils/Strings.h"
#include "Tests/Errors.h"

namespace Lumra {
namespace {

TEST(Sets, AreStoredAsText) {
  EXPECT_EQ(TSetUtils::SetToStringKW(TReplaceFlags()), u"[]");
  const auto flags = TSetUtils::StringToSetKW<TReplaceFlags>(u" [ignorecase, ReplaceAll]");
  EXPECT_EQ(TSetUtils::SetToStringKW(flags), u"[ReplaceAll,IgnoreCase]");
  EXPECT_EQ(MessageOf([] { TSetUtils::StringToSetKW<TReplaceFlags>(u"[All]"); }),
            u"Exception: Invalid Enum Value!");
}

}  // namespace
}  // namespace Lumra
