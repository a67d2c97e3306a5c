#include <gtest/gtest.h>

#include "Lumra/Core/Toolbox/CustomActionMessage.h"

namespace Lumra {
namespace {

TEST(CustomActionMessage, HoldsANameAndAText) {
  const Ref<IDispatch> message = New<TKWCustomActionMessageImpl>(u"Start");
  const auto call = [&](StringView name, std::vector<Variant> arguments = {}) {
    return message->Invoke(message->GetIDOfName(name), TInvokeKind::Method, arguments).AsText();
  };
  EXPECT_EQ(call(u"Get_Name"), u"Start");
  EXPECT_EQ(call(u"Get_Params"), u"");
  call(u"Set_Params", {u"x"});
  EXPECT_EQ(call(u"Get_Params"), u"x");
}

}  // namespace
}  // namespace Lumra
