#include "Core/Actions/FlowControl/BaseIterator.h"
#include "Tests/Core/Actions/FlowControl/Run.h"

namespace Lumra {
namespace {

using testing::Contains;
using testing::ElementsAre;

/// Of lines such as "Looping with I set to 3".
std::vector<String> ValuesIn(const std::vector<String>& log) {
  std::vector<String> values;
  const StringView start = u"Success: Looping with ";
  for (const String& line : log) {
    if (line.starts_with(start)) values.push_back(line.substr(line.rfind(u' ') + 1));
  }
  return values;
}

class Loops : public FlowControlActions {
 protected:
  Loops() {
    Defined = {{u"I", TVariableType::btInteger, u"0"},
               {u"TEN", TVariableType::btInteger, u"10"},
               {u"LOG", TVariableType::btString, u""}};
  }
  std::vector<String> ValuesOf(StringView settings, StringView children = u"") {
    return ValuesIn(
        LogOf(u"action.forloop; begin; " + String(settings) + String(children) + u"end"));
  }
};

TEST_F(Loops, ForCounts) {
  EXPECT_THAT(ValuesOf(u"kwvariable = I; fromvalue = 1; tovalue = 5; stepvalue = 2; "),
              ElementsAre(u"1", u"3", u"5"));
  EXPECT_THAT(Context->GetLog(),
              ElementsAre(u"Success: Looping with I set to 1",
                          u"title For [ I ] = [ 1 ] To [ 5 ] Step [ 2 ]  [ I = 1 ]",
                          u"Information: Variable I set to 1", testing::_, testing::_, testing::_,
                          testing::_, testing::_, u"Information: Variable I set to 5",
                          u"Success: No more items found - iteration ended"));
  EXPECT_EQ(At(u"0")->GetStatusText(), u"Completed x 3");
  EXPECT_THAT(ValuesOf(u"fromvalue = 3; tovalue = 1; stepvalue = -1; "),
              ElementsAre(u"3", u"2", u"1"));
  EXPECT_THAT(ValuesOf(u"fromvalue = 2147483646; tovalue = 2147483647; "),
              ElementsAre(u"2147483646", u"2147483647"));
  EXPECT_EQ(ValuesOf(u"fromvalue = 1; usetovariable = true; tovariable = TEN; "
                     u"subtractonefromvar = true; ")
                .size(),
            9u);
  EXPECT_EQ(ValuesOf(u"fromvalue = 1; tovalue = 10; subtractonefromvar = true; ").size(), 10u);
}

TEST_F(Loops, ForNeedsWhatItWasToldToUse) {
  const struct {
    StringView Settings, Error;
  } cases[] = {
      {u"fromvalue = 1; failifnoiterations = true; ",
       u"Error: Failing because there are no iterations to perform."},
      {u"kwvariable = NONE; ", u"Error: Iterator variable NONE has not been defined."},
      {u"usestepvariable = true; stepvariable = NONE; ", u"Error: Variable not defined : NONE"},
  };
  for (const auto& [settings, error] : cases) {
    ValuesOf(settings);
    EXPECT_FALSE(Succeeded);
    EXPECT_EQ(Context->GetLog().back(), error);
  }
  // A second attempt is no way around it.
  ValuesOf(u"kwvariable = NONE; maxretryattempts = 1; retrypauseinterval = 1; ");
  EXPECT_FALSE(Succeeded);
  EXPECT_TRUE(ValuesOf(u"fromvalue = 1; ").empty());
  EXPECT_TRUE(Succeeded);
}

TEST_F(Loops, InnerLoopBeginsAfresh) {
  const StringView inner =
      u"action.forloop; begin; fromvalue = 7; tovalue = 8; action.loop.exit; begin; enabled = "
      u"false; end; end; ";
  EXPECT_THAT(ValuesOf(u"fromvalue = 1; tovalue = 2; ", inner),
              ElementsAre(u"1", u"7", u"8", u"2", u"7", u"8"));
}

TEST_F(Loops, ScriptsFollowTheIteration) {
  Load(u"action.forloop; begin; kwvariable = I; fromvalue = 1; tovalue = 9; end");
  const auto loop = At(u"0");
  for (const char16_t* name :
       {u"OnAfterInitialisation", u"OnBeforeEachIteration", u"OnAfterEachIteration"}) {
    loop->GetScriptByName(name)->SetScript(u"…");
  }
  std::vector<String> calls;
  Context->OnScript = [&](IKWAction& action, StringView name) {
    const auto value = action.GetScriptByName(name)->GetParams()->GetParam(1)->GetValue();
    calls.push_back(String(name) + u" " + value.AsText());
    if (name == u"OnAfterEachIteration") action.SetVariable(u"I", 8);
    return calls.back() != u"OnBeforeEachIteration 2";
  };
  EXPECT_FALSE(Walk());
  EXPECT_THAT(calls, ElementsAre(u"OnAfterInitialisation 9", u"OnBeforeEachIteration 1",
                                 u"OnAfterEachIteration 1", u"OnBeforeEachIteration 2"));
  EXPECT_THAT(ValuesIn(Context->GetLog()), ElementsAre(u"1", u"9"));
  EXPECT_THAT(Context->GetLog(), Contains(u"Error: Iterator stopped after 2 iterations"));
  EXPECT_EQ(Context->GetLog().back(), u"Error: Script error : ");
}

TEST_F(Loops, OriginalsShowThePassesOfTheirCopies) {
  Load(u"action.forloop; begin; fromvalue = 1; tovalue = 3; end");
  const auto original = At(u"0");
  const auto copy = original->CloneAction(true, nullptr, true);
  copy->Inject(original);
  copy->StartAction(Context);
  EXPECT_TRUE(copy->DoExecute());
  EXPECT_EQ(original->GetStatusText(), u"Iteration 1 of 3");
}

TEST_F(Loops, WhileRepeatsUntilItIsLeft) {
  Load(
      u"action.while; begin; action.group; begin; action.switch; begin; switchvalue = x; end; "
      u"action.loop.exit; begin; end; end; end; action.switch; begin; "
      u"switchvalue = behind; end");
  int passes = 0;
  BeforeStep = [&](const IKWAction& action) {
    if (&action == At(u"0").Get()) At(u"0.0.1")->SetEnabled(++passes == 3);
  };
  EXPECT_TRUE(Walk());
  EXPECT_EQ(passes, 3);
  EXPECT_EQ(Context->GetLog().back(), u"Information: Switch value: behind");
  At(u"0")->SetActionStatus(TKWActionStatus::bsSkipped);  // by its condition
  EXPECT_EQ(At(u"0")->GetNextAction(Context, *At(u"0")), At(u"1"));
  EXPECT_EQ(At(u"0")->GetStatusText(), u"3 Iterations");

  BeforeStep = {};
  EXPECT_THAT(LogOf(u"action.loop.exit; begin; end"),
              ElementsAre(u"Error: No loop found.. the Exit Loop action must be inside a loop or "
                          u"iterator."));
}

}  // namespace
}  // namespace Lumra
