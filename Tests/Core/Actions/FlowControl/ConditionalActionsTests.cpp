#include "Core/Actions/FlowControl/IfThenAction.h"
#include "Tests/Core/Actions/FlowControl/Run.h"

namespace Lumra {
namespace {

using testing::Contains;
using testing::ElementsAre;

constexpr StringView Raise = u"action.raise; begin; exceptionmessage = never; end; ";
constexpr StringView StopWell = u"action.build.stop; begin; buildresult = true; end; ";

class IfThen : public FlowControlActions {
 protected:
  /// Compares two values, and gives the line of the log that tells of it.
  String Compare(const String& left, TKWIfOperator op, const String& right) {
    Load(u"action.ifthen; begin; end");
    const auto ifThen = Supports<TKWIfThenAction>(At(u"0"));
    ifThen->GetLHSValues().SetText(left);
    ifThen->GetRHSValues().SetText(right);
    ifThen->SetOperators(0, op);
    Succeeded = Walk();
    Result = ifThen->TestResult();
    return Context->GetLog().at(3).substr(String(u"Information:      ").size());
  }

  bool Result = false;
};

TEST_F(IfThen, ChoosesBetweenChildrenAndElse) {
  const auto actions = [](StringView right) {
    return u"action.ifthen; begin; lhsstoragestring = 10; operatorsstoragestring = <; "
           u"rhsstoragestring = " +
           String(right) + u"; " + String(Raise) + u"end; action.else; begin; " + String(StopWell) +
           u"end";
  };
  EXPECT_THAT(LogOf(actions(u"9")),
              ElementsAre(u"Information: Expression:", u"Information:      If ( 10 < 9 ) ",
                          u"Information: Expanded Values:",
                          u"Information:      10 < 9  [integer comparison evaluates false]",
                          u"title If [10] < [9]  [ False ]",
                          u"Success: Expression evaluated False - child actions will be skipped",
                          u"Success: Run Stopped"));
  EXPECT_TRUE(Succeeded);
  const auto log = LogOf(actions(u"9x"));
  EXPECT_EQ(log.at(3), u"Information:      10 < 9x  [string comparison evaluates true]");
  EXPECT_EQ(log.at(5), u"Success: Expression evaluated True - child actions will be run");
  EXPECT_EQ(log.back(), u"Error: never");
}

TEST_F(IfThen, ComparesByWhatBothValuesAre) {
  using enum TKWIfOperator;
  const struct {
    StringView Left;
    TKWIfOperator Operator;
    StringView Right, Line;
    bool Result;
  } cases[] = {
      {u"1.5", coEqual, u"1.50", u"1.5 = 1.50  [floating point comparison evaluates true]", true},
      {u"TRUE", coGreaterThan, u"false", u"TRUE > false  [boolean comparison evaluates true]",
       true},
      {u"Abc", coLessThanOrEqual, u"aBC", u"Abc <= aBC  [string comparison evaluates true]", true},
      {u"", coEqual, u"", u" =   [string comparison evaluates true]", true},
      {u"b", coNotEqual, u"c", u"b <> c  [string comparison evaluates true]", true},
      {u"", coIsSubstring, u"", u"\"\" is in \"\"", false},
      {u"B", coIsSubstring, u"abc", u"\"B\" is in \"abc\"", false},
      {u"b", coNotSubstring, u"abc", u"\"b\" is not in \"abc\"", false},
      {u"B", coIsCSVMember, u"a,b, c", u"\"B\" is in CSV \"a,b, c\"", true},
      {u"c", coIsCSVMember, u"a,b, c", u"\"c\" is in CSV \"a,b, c\"", false},
      {u"Release", coRegExpMatch, u"^rel", u"\"Release\" matches Regular Expression \"^rel\"",
       true},
      {u"Release", coStartsWith, u"REL", u"\"Release\" starts with \"REL\"", true},
      {u"Release", coNotEndsWith, u"se", u"\"Release\" does not end with \"se\"", false},
      {u"0123456789012345678901234567890123", coEndsWith, u"3",
       u"\"012345678901234567890123456789...\" ends with \"3\"", true},
  };
  for (const auto& [left, op, right, line, result] : cases) {
    EXPECT_EQ(Compare(String(left), op, String(right)), line);
    EXPECT_EQ(Result, result) << ToUtf8(line);
  }
  EXPECT_EQ(TKWIfThenAction::GetOperatorFromString(u" does not match RegExp"), coNotRegExpMatch);
  Compare(u"a", coRegExpMatch, u"(");
  EXPECT_FALSE(Succeeded);
  EXPECT_TRUE(Context->GetLog().back().starts_with(
      u"Error: Error : Could not evaluate expression \"(\" : "));
}

TEST_F(IfThen, KnowsDatesAndKeepsSecrets) {
  using enum TKWIfOperator;
  Defined = {{u"D1", TVariableType::btDateTime, u"2024-10-02"},
             {u"D2", TVariableType::btDateTime, u"2024-9-30"},
             {u"PWD", TVariableType::btPassword, u"s3cret"}};
  EXPECT_TRUE(Compare(u"%D1%", coGreaterThan, u"$(D2)")
                  .ends_with(u"  [datetime comparison evaluates true]"));
  EXPECT_EQ(Compare(u"%PWD%", coEqual, u"s3cret"),
            u"***** = s3cret  [string comparison evaluates true]");
}

TEST_F(IfThen, CombinesItsTerms) {
  const auto evaluate = [&](StringView joiner) {
    LogOf(
        u"action.ifthen; begin; lhsstoragestring = \"1\" +; \"2\"; rhsstoragestring = \"9\" +; "
        u"\"2\"; termjoiner = " +
        String(joiner) + u"; end");
    return Supports<IDecisionAction>(At(u"0"))->TestResult();
  };
  EXPECT_TRUE(evaluate(u"jwOr"));
  EXPECT_EQ(At(u"0")->GetDescription(), u"If [1] = [9]  or  [2] = [2]");
  EXPECT_THAT(Context->GetLog(), Contains(u"Information:      If ( 1 = 9 ) or ( 2 = 2 ) "));
  const size_t both = Context->GetLog().size();
  EXPECT_FALSE(evaluate(u"jwAnd"));
  EXPECT_EQ(Context->GetLog().size(), both - 1);

  Load(u"action.ifthen; begin; end");
  Supports<TKWIfThenAction>(At(u"0"))->DeleteTerm(0);
  EXPECT_FALSE(Walk());
  EXPECT_THAT(Context->GetLog(), ElementsAre(u"Error: Error : No terms specified for evaluation."));
}

TEST_F(IfThen, ElseNeedsADecision) {
  const String missing =
      u"Error: Error : Previous Sibling Action must be an \"If Then\" Action, or the Parent Action "
      u"must be a Switch Action!";
  EXPECT_THAT(LogOf(u"action.else; begin; end"), ElementsAre(missing));
  EXPECT_FALSE(Succeeded);
  EXPECT_EQ(LogOf(u"action.ifthen; begin; enabled = false; end; action.else; begin; end").back(),
            missing);
  EXPECT_TRUE(At(u"1")->GetIsErrorFatal());
}

TEST_F(FlowControlActions, IfPrevActionFailedLooksAtTheActionBefore) {
  Load(u"action.delay; begin; delay = 0; end; action.if.prevfailed; begin; " + String(Raise) +
       u"end");
  EXPECT_TRUE(Walk());
  EXPECT_EQ(Context->GetLog().back(),
            u"Success: Previous action succeeded, child actions will not be run");
  At(u"0")->SetActionStatus(TKWActionStatus::bsErrorIgnored);
  At(u"1")->StartAction(Context);
  EXPECT_TRUE(At(u"1")->DoExecute());
  EXPECT_EQ(At(u"1")->GetNextAction(Context, *At(u"1")), At(u"1.0"));
  EXPECT_THAT(LogOf(u"action.if.prevfailed; begin; end"),
              ElementsAre(u"Error: Error : Action has no Previous Sibling!"));
}

TEST_F(FlowControlActions, SwitchRunsTheFirstCaseThatMatches) {
  const String cases =
      u"action.case; begin; casevalue = debug; " + String(Raise) +
      u"end; action.case; begin; casevalue = release; action.delay; begin; delay = 0; end; end; "
      u"action.case; begin; casevalue = RELEASE; " +
      String(Raise) + u"end; action.else; begin; " + String(StopWell) + u"end; end; ";
  EXPECT_THAT(
      LogOf(u"action.switch; begin; switchvalue = Release; " + cases +
            u"action.actionlist.exit; begin; end"),
      ElementsAre(u"Information: Switch value: Release", u"Information: Case [debug] doesn't match",
                  u"Success: Case [release] matches", u"Information: Delay 0ms",
                  u"progress Delaying...0", u"Success: Delay expired, continuing run",
                  u"Success: Current Target exited"));
  EXPECT_EQ(LogOf(u"action.switch; begin; switchvalue = other; " + cases).back(),
            u"Success: Run Stopped");
  EXPECT_TRUE(Succeeded);
  EXPECT_EQ(LogOf(u"action.switch; begin; switchvalue = Release; action.case; begin; casevalue = "
                  u"^rel; useregex = true; end; end")
                .back(),
            u"Success: Case [^rel] matches");
}

TEST_F(FlowControlActions, SwitchRefusesWhatMakesNoSense) {
  const struct {
    StringView Actions, Error;
  } cases[] = {
      {u"action.switch; begin; end", u"Error: SwitchValue is empty"},
      {u"action.switch; begin; allowblankvalue = true; action.ifthen; begin; end; end",
       u"Error: Only Case or Else Actions may be child actions of the Switch Action"},
      {u"action.switch; begin; switchvalue = a; action.else; begin; end; action.comment; begin; "
       u"end; end",
       u"Error: Error : Else must be the last child of Switch!"},
      {u"action.case; begin; end", u"Error: Error : Parent Action not Switch Action!"},
  };
  for (const auto& [actions, error] : cases) {
    EXPECT_EQ(LogOf(actions).back(), error);
    EXPECT_FALSE(Succeeded);
  }
}

}  // namespace
}  // namespace Lumra
