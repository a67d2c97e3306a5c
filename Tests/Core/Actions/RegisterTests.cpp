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
  EXPECT_EQ(
      palette,
      u"Flow Control: Action Group, ASync Action Group, While Loop, Exit Loop, Include Project, "
      u"Run Target, Exit Target, Stop Run, Try, Catch, Finally, End, Raise Exception, If .. "
      u"Then, Else, If Prev Action Failed, Switch, Case, Delay, For Loop\n"
      u"Kestrelworks IDE: Set Estimated Progress Total (Deprecated), Set Build Status Message\n"
      u"Misc: Comment\n"
      u"Stacks & Queues: Stack/Queue define, Stack/Queue Log Items, Stack/Queue Push Item, "
      u"Stack/Queue Pop, Stack/Queue Peek, Stack/Queue get Count, Stack/Queue Insert item, "
      u"Stack/Queue is Empty, Stack/Queue Clear, Stack/Queue Contains, Stack/Queue Iterator\n"
            u"Variables: Append To Variable, Set Variable, If Variable Defined, Reset Variable to "
            u"Default, Define Variable (Deprecated)\n");
}

}  // namespace
}  // namespace Lumra
