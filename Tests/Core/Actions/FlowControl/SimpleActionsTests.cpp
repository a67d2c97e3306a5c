#include <chrono>

#include "Base/Threads.h"
#include "Core/Actions/Service.h"
#include "Core/TextFormat/Writer.h"
#include "Tests/Core/Actions/FlowControl/Run.h"

namespace Lumra {
namespace {

using testing::ElementsAre;

TEST_F(FlowControlActions, ExitAndStopLeaveTheTarget) {
  const auto afterwards = u"; action.raise; begin; end";
  EXPECT_THAT(LogOf(u"action.actionlist.exit; begin; end" + String(afterwards)),
              ElementsAre(u"Success: Current Target exited"));
  EXPECT_TRUE(Succeeded);
  EXPECT_THAT(LogOf(u"action.build.stop; begin; buildresult = true; end" + String(afterwards)),
              ElementsAre(u"Success: Run Stopped"));
  EXPECT_EQ(At(u"0")->GetDescription(), u"Stop Run [Success]");
  EXPECT_THAT(LogOf(u"action.build.stop; begin; end"), ElementsAre(u"Error: Run Stopped"));
  EXPECT_FALSE(Succeeded);
  EXPECT_FALSE(At(u"0")->GetIsErrorFatal());
}

TEST_F(FlowControlActions, DelayTellsItsProgress) {
  EXPECT_THAT(
      LogOf(u"action.delay; begin; delay = 150; end"),
      ElementsAre(u"Information: Delay 150ms", u"progress Delaying...0", u"progress Delaying...67",
                  u"progress Delaying...100", u"Success: Delay expired, continuing run"));
  for (const auto& [delay, description] : std::map<String, String>{{u"0", u"Delay 0ms"},
                                                                   {u"7200000", u"Delay 2 hours"},
                                                                   {u"60000", u"Delay 1 minute"},
                                                                   {u"1500", u"Delay 1500ms"},
                                                                   {u"3000", u"Delay 3 seconds"}}) {
    Load(u"action.delay; begin; delay = " + delay + u"; end");
    EXPECT_EQ(At(u"0")->GetDescription(), description);
  }
}

TEST_F(FlowControlActions, DelayEndsWithTheRun) {
  Load(u"action.delay; begin; delay = 60000; end");
  const auto start = std::chrono::steady_clock::now();
  TThread host(u"Host", [&] {
    while (At(u"0")->GetActionStatus() != TKWActionStatus::bsRunning) continue;
    At(u"0")->StopSignalled();
  });
  EXPECT_FALSE(Walk());
  host.Join();
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
  EXPECT_THAT(Context->GetLog(), testing::Contains(u"Error: Action Terminated by user"));
}

TEST_F(FlowControlActions, ComeBackFromFiles) {
  const auto save = [&] {
    TMemoryStream stream;
    TDSLWriter().WriteToStream(*Project, stream, TEncoding::UTF16LE);
    return DecodeText(stream.GetBytes()).Text;
  };
  for (const auto& [category, types] : ActionService().GetCategories()) {
    for (const auto& type : types) {
      Load(TSerializationRegistry::FindSerializeName(*type->ActionClass) + u"; begin; end");
      const String text = save();
      TMemoryStream stream(TEncoding::UTF16LE.Encode(u"\xFEFF" + text));
      Project = Supports<TActionsProject>(TDSLProjectReader::LoadFromStream(stream));
      EXPECT_EQ(save(), text);
      EXPECT_EQ(At(u"0")->InternalGetActionName(), type->Name);
    }
  }
}

TEST_F(FlowControlActions, TellEditorsWhatTheySet) {
  Load(u"action.comment; begin; end; action.build.stop; begin; end");
  EXPECT_EQ(At(u"0")->GetPropertyAlias().back(), u"[Comment]");
  EXPECT_EQ(At(u"0")->GetHiddenProperties().back(), u"Enabled");
  EXPECT_EQ(At(u"0")->GetScriptCount(), 1);
  EXPECT_EQ(At(u"1")->GetPropertyAlias().back(), u"BuildResult=Run Result");
  EXPECT_EQ(At(u"1")->GetHiddenProperties().back(), u"RetryPauseInterval");
  EXPECT_EQ(At(u"1")->GetQuickHelpFilename(), u"StopBuild.html");
}

}  // namespace
}  // namespace Lumra
