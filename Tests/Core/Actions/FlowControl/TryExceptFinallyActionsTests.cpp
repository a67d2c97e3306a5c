#include "Core/Actions/FlowControl/TryExceptFinallyActions.h"
#include "Core/Actions/ValidateErrorList.h"
#include "Tests/Core/Actions/FlowControl/Run.h"

namespace Lumra {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class TryBlock : public FlowControlActions {};

TEST_F(TryBlock, HasItsPartsInOrder) {
  const struct {
    StringView Actions, Path, Error;
  } cases[] = {
      {u"action.try; begin; end; action.comment; begin; end; action.raise; begin; enabled = false; "
       u"end; action.catch; begin; end; action.end; begin; end",
       u"0", u""},
      {u"action.try; begin; end; action.catch; begin; end; action.finally; begin; end; action.end; "
       u"begin; end",
       u"2", u""},
      {u"action.try; begin; end; action.end; begin; end", u"0",
       u"Next Sibling Action not Catch or Finally"},
      {u"action.try; begin; end; action.finally; begin; end; action.catch; begin; end; action.end; "
       u"begin; end",
       u"0", u"Catch Action must be before Finally Action"},
      {u"action.try; begin; end; action.catch; begin; end; action.finally; begin; end", u"0",
       u"No Matching End Action Found"},
      {u"action.try; begin; end; action.raise; begin; end; action.catch; begin; end", u"2",
       u"Previous Sibling not Try Action"},
      {u"action.finally; begin; end", u"0", u"Previous Sibling not Try or Except Action"},
      {u"action.try; begin; end; action.end; begin; end", u"1",
       u"Previous Sibling not Catch or Finally Action"},
  };
  for (const auto& [actions, path, error] : cases) {
    Load(actions);
    const auto member = At(path);
    const auto errors = New<TKWActionValidateErrorList>();
    EXPECT_EQ(member->InternalValidate(nullptr, *errors, false), error.empty());
    member->StartAction(Context);
    EXPECT_EQ(member->DoExecute(), error.empty());
    if (error.empty()) continue;
    EXPECT_THAT(errors->GetValidationErrors(0)->GetErrors(),
                ElementsAre(u"Project Structure=" + String(error)));
    EXPECT_THAT(Context->GetLog(), ElementsAre(u"Error: " + String(error)));
    EXPECT_TRUE(member->GetIsErrorFatal());
  }
}

TEST_F(TryBlock, CatchKeepsWhatWentWrong) {
  Defined = {{u"ERR", TVariableType::btString, u"a"}, {u"WHO", TVariableType::btString, u""}};
  Load(
      u"action.try; begin; end; action.catch; begin; errorsvariablename = ERR; "
      u"erroractionvariablename = WHO; appenderrors = true; action.delay; begin; delay = 0; end; "
      u"end; action.end; begin; end");
  EXPECT_TRUE(Walk());
  EXPECT_THAT(Context->GetLog(), IsEmpty());
  EXPECT_EQ(At(u"1")->GetStatusText(), u"Skipped");

  const auto catchAction = Supports<IKWCatchAction>(At(u"1"));
  catchAction->SetErrors(u"Delay 1 hour", u"b");
  catchAction->SetException(true);
  EXPECT_TRUE(Walk());
  EXPECT_THAT(Context->GetLog(), testing::Contains(u"Information: Delay 0ms"));
  EXPECT_EQ(Project->Variables->GetVariableValue(u"ERR").AsText(), u"a\r\nb");
  EXPECT_EQ(Project->Variables->GetVariableValue(u"WHO").AsText(), u"Delay 1 hour");
}

TEST_F(TryBlock, TellsHowOftenItBegins) {
  Load(
      u"action.try; begin; maxretryattempts = 2; end; action.finally; begin; end; action.end; "
      u"begin; end");
  At(u"0")->SetRetryCount(1);
  EXPECT_TRUE(Walk());
  EXPECT_THAT(Context->GetLog(), ElementsAre(u"Information: Retrying Try block (try 2 of 3)..."));
  At(u"0")->ResetChildrenAtRuntime(true);
  EXPECT_EQ(At(u"0")->GetRetryCount(), 0u);
}

TEST_F(TryBlock, EndTakesOverTheErrors) {
  Load(u"action.try; begin; end; action.finally; begin; end; action.end; begin; end");
  Supports<IKWEndAction>(At(u"2"))->StoreErrors(u"Compile", u"boom");
  EXPECT_TRUE(Walk());
  EXPECT_EQ(At(u"2")->GetErrors(), u"boom");
  EXPECT_EQ(At(u"2")->GetErrorActionDescription(), u"Compile");
}

TEST_F(TryBlock, RaiseExceptionFailsWithItsMessage) {
  Defined = {{u"WHAT", TVariableType::btString, u"boom"},
             {u"PWD", TVariableType::btPassword, u"s3cret"}};
  EXPECT_THAT(LogOf(u"action.raise; begin; exceptionmessage = \"%WHAT% %PWD%\"; end"),
              ElementsAre(u"Error: boom *****"));
  EXPECT_FALSE(Succeeded);
  EXPECT_EQ(At(u"0")->GetErrorActionDescription(), u"Raise Exception [boom *****]");
  EXPECT_FALSE(At(u"0")->GetIsErrorFatal());
  EXPECT_THAT(LogOf(u"action.raise; begin; exceptionmessage = \"\"; end"), IsEmpty());
  EXPECT_FALSE(Succeeded);

  const auto log =
      LogOf(u"action.raise; begin; exceptionmessage = boom; logactionproperties = true; end");
  ASSERT_EQ(log.size(), 14u);
  EXPECT_TRUE(log[6].starts_with(u"Information: ID = {"));
  EXPECT_THAT(
      log,
      ElementsAre(u"[ Action Properties", u"Information: ActionComment = ",
                  u"Information: Enabled = True", u"Information: ExceptionMessage = boom",
                  u"Information: ExpandActionLogTitle = True",
                  u"Information: HideActionFromLog = False", log[6], u"Information: Locked = False",
                  u"Information: LogActionProperties = True", u"Information: LogToVariable = ",
                  u"Information: PauseInterval = 0", u"Information: SuppressStatusMessages = False",
                  u"] Information", u"Error: boom"));
}

}  // namespace
}  // namespace Lumra
