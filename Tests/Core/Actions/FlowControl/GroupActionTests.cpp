#include "Tests/Core/Actions/FlowControl/Run.h"

namespace Lumra {
namespace {

using testing::ElementsAre;

TEST_F(FlowControlActions, GroupHasVariablesOfItsOwn) {
  Defined = {{u"WHO", TVariableType::btString, u"a"}, {u"X", TVariableType::btString, u"project"}};
  const StringView tell = u"action.switch; begin; switchvalue = %WHO%-%X%; end; ";
  EXPECT_THAT(
      LogOf(u"action.group; begin; variable; begin; name = X; defaultvalue = local; end; "
            u"action.group; begin; " +
            String(tell) + u"end; end; " + String(tell)),
      ElementsAre(u"Information: Switch value: a-local", u"Information: Switch value: a-project"));
  const auto group = At(u"0");
  EXPECT_THAT(group->GetDefinedVariables(), ElementsAre(u"X"));
  EXPECT_EQ(group->CloneAction(true, nullptr, true)->GetVariableDefaultValue(u"X"), u"local");

  const auto search = Supports<IActionSearchInternals>(group);
  search->DoInternalReplace(u"LocalVariable.DefaultValue", u"loc", u"other", true);
  search->DoInternalReplace(u"localvariable.defaultvalue", u"LOCAL", u"new", true);
  std::vector<String> found;
  search->DoInternalSearch([](const String&) { return true; },
                           [&](const String& property, const String& text) {
                             found.push_back(property + u" = " + text);
                           });
  EXPECT_THAT(found, ElementsAre(u"Variable.Name = X", u"Variable: X.DefaultValue = new"));

  group->SetParent(nullptr);
  EXPECT_FALSE(group->IsVariableDefined(u"WHO"));
}

}  // namespace
}  // namespace Lumra
