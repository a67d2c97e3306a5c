#include <gtest/gtest.h>

#include "Core/Actions/Register.h"
#include "Core/Actions/Service.h"

namespace Lumra {
namespace {

TEST(CoreActions, AreInThePaletteOnceAndInOrder) {
  RegisterCoreActions();
  RegisterCoreActions();
  String palette;
  for (const auto& [category, types] : ActionService().GetCategories()) {
    palette += category + u": ";
    for (const auto& type : types) palette += type->Name + (type == types.back() ? u"\n" : u", ");
  }
  EXPECT_EQ(palette,
            u"Flow Control: Action Group, ASync Action Group, While Loop, Exit Loop, Include "
            u"Project, Run Target, "
            u"Exit Target, Stop Run, Try, Catch, Finally, End, Raise Exception, If .. Then, Else, "
            u"If Prev Action Failed, Switch, Case, Delay, For Loop\n"
            u"Misc: Comment\n");
}

}  // namespace
}  // namespace Lumra
