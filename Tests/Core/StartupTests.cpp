#include <gtest/gtest.h>

#include "Core/Interfaces/Project.h"
#include "Core/IoC/IoC.h"
#include "Core/ReturnCodes.h"
#include "Core/Scripting/Service.h"
#include "Core/Startup.h"

namespace Lumra {
namespace {

TEST(Startup, HappensOnce) {
  InitCore();
  InitCore();
  EXPECT_NE(TCoreIoC::Resolve<IKWProject>(), TCoreIoC::Resolve<IKWProject>());
  ShutDownCore();
  InitCore();
  EXPECT_TRUE(CoreScriptingService()->GetItems().empty());
}

TEST(Startup, ReturnCodesHaveNames) {
  EXPECT_EQ(ReturnCodeToText(0), u"OK");
  EXPECT_EQ(ReturnCodeToText(9999), u"TERMINATED");
  for (const int code : {-1, 18, 10000}) EXPECT_EQ(ReturnCodeToText(code), u"Unknown Error Code");
}

}  // namespace
}  // namespace Lumra
