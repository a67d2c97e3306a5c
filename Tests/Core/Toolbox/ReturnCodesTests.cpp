#include <gtest/gtest.h>

#include "Lumra/Core/Toolbox/ReturnCodes.h"

namespace Lumra {
namespace {

TEST(ReturnCodes, HaveNames) {
  EXPECT_EQ(ReturnCodeToText(0), u"OK");
  EXPECT_EQ(ReturnCodeToText(9999), u"TERMINATED");
  for (const int code : {-1, 18, 10000}) EXPECT_EQ(ReturnCodeToText(code), u"Unknown Error Code");
}

}  // namespace
}  // namespace Lumra
