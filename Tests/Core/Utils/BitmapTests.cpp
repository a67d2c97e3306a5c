#include <gtest/gtest.h>

#include "Lumra/Core/Utils/Bitmap.h"

namespace Lumra {
namespace {

TEST(Bitmap, IsStoredAsDigits) {
  const std::string_view bitmap("BM\0\xFE", 4);
  EXPECT_EQ(TBitmapUtils::GetBitmapAsString(bitmap), u"424D00FE");
  EXPECT_EQ(TBitmapUtils::SetBitmapFromString(u"424D00fe"), bitmap);
  EXPECT_THROW(TBitmapUtils::SetBitmapFromString(u"424"), Exception);
}

}  // namespace
}  // namespace Lumra
