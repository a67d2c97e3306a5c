#include <sched.h>
#include <signal.h>
#include <sys/mount.h>

#include <filesystem>

#include "Lumra/Base/Format.h"
#include "Lumra/Base/Paths.h"
#include "Lumra/Core/Interfaces/Logging.h"
#include "Lumra/Core/Scripting/Managed/Register.h"
#include "Tests/Core/Options/NewProcess.h"
#include "Tests/Core/ProjectFiles.h"
#include "Tests/FullDisk.h"
#include "Tests/GermanLocale.h"

namespace Lumra {
namespace {

/// The library lives in processes of others, and these in places of all kinds.
class Guest : public TProjectFiles {
 public:
  using TProjectFiles::GetPath;

  /// Runs a project with a script, and gives what that logs.
  std::vector<String> RunScript(StringView language, StringView script) {
    Write(u"A.kwp8", {},
          Format(u"action.delay; begin; delay = 0; action.script; begin; name = BeforeAction; "
                 u"scriptlanguage = %s; script > ; beginscript; %s; endscript; end; end; ",
                 language, script));
    Open(u"A.kwp8", TProjectLogMode::Load);
    return Run();
  }
};

/// What this process does on each signal, by its number.
std::vector<void (*)(int)> GetSignalHandlers() {
  std::vector<void (*)(int)> handlers(SIGRTMIN);
  for (int signal = 1; signal < SIGRTMIN; ++signal) {
    struct sigaction action;
    if (sigaction(signal, nullptr, &action) == 0) handlers[signal] = action.sa_handler;
  }
  return handlers;
}

TEST_F(Guest, LeavesSignalsToTheHost) {
  KWRegister();
  const auto before = GetSignalHandlers();
  for (const StringView language : {u"JavaScript", u"Python"}) {
    EXPECT_THAT(RunScript(language, u"Action.Echo('ran')"), testing::Contains(u"I ran"));
  }
  const auto after = GetSignalHandlers();
  for (int signal = 1; signal < SIGRTMIN; ++signal) {
    EXPECT_EQ(after[signal], before[signal]) << strsignal(signal);
  }
}

TEST_F(Guest, KeepsValuesThoughTheDiskHasNoRoomForTheLog) {
  String actions;
  for (int i = 0; i < 200; ++i) actions += Say(String(100, u'x'));
  Write(u"A.kwp8", {u"Number"}, actions);
  Open(u"A.kwp8", TProjectLogMode::Load);
  const auto run = [&] {
    Run();
    Instance->GetLogReceiver()->WaitForExportReady({});
  };
  run();
  const auto size = std::filesystem::file_size(ToUtf8(GetPath(u"A.kwl8")));
  const TFullDisk disk(size / 2);
  run();
  EXPECT_THROW(Instance->GetLogFile()->GetLatestBuildHistoryItem(), Exception);
  Instance->SaveProjectInfo();
  EXPECT_TRUE(FileExists(GetPath(u"A.kwpInf")));
}

struct TOtherGuest : Guest {
  void TestBody() override {}
};

TEST(GuestDeathTest, FindsFilesInTheLettersOfItsLocale) {
  ExpectInNewProcess([] {
    const TGermanLocale locale("ISO-8859-1");
    TOtherGuest guest;
    const String file = guest.GetPath(u"Gr\u00F6\u00DFe.txt");
    TFileWriter::SaveToFile(file, u"ran", false, TEncoding::UTF8);
    const auto log = guest.RunScript(u"Python", u"Action.Echo(open('" + file + u"').read())");
    return std::ranges::find(log, u"I ran") != log.end();
  });
}

TEST(GuestDeathTest, RunsWhereTheSystemLacksAFolder) {
  const auto run = [](const char* folder, StringView message) {
    const bool isEmpty = unshare(CLONE_NEWUSER | CLONE_NEWNS) == 0 &&
                         mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
                         mount("none", folder, "tmpfs", 0, nullptr) == 0;
    if (!isEmpty) std::_Exit(0);  // who runs the test may not do that
    const auto log = TOtherGuest().RunScript(u"JavaScript", u"Action.Echo('ran')");
    for (const String& line : log) std::cerr << ToUtf8(line) << "\n";
    std::_Exit(std::ranges::find(log, message) == log.end());
  };
  EXPECT_EXIT(run("/proc", u"I ran"), testing::ExitedWithCode(0), "");
  EXPECT_EXIT(run("/dev",
                  u"E Error loading Script Engine : JavaScript needs /dev/urandom: No such "
                  u"file or directory"),
              testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace Lumra
