#include <fcntl.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "Base/Environment.h"
#include "Base/Format.h"
#include "Base/Guid.h"
#include "Base/Paths.h"
#include "Core/Process/Process.h"
#include "Core/Utils/OSInfo.h"
#include "Tests/Errors.h"

namespace Lumra {
namespace {

using namespace testing;

const bool IsRegistered = (Process::RegisterTypes(), true);

Ref<IProcess> Shell(const String& script) {
  const Ref<IProcess> process = TProcess::NewProcess();
  process->SetExecutable(u"sh");
  process->SetParams(u"-c \"" + script + u"\"");
  return process;
}

std::vector<String> OutputOf(IProcess& process) {
  const auto output = New<TStringList>();
  process.ExecuteAndCapture(*output);
  std::vector<String> lines;
  for (const auto& [line, object] : *output) lines.push_back(line);
  return lines;
}

class TCallback : public TWeakReferencedObject, public virtual IStdIOCallback {
 public:
  explicit TCallback(std::function<void(IProcess&)> answer = [](IProcess&) {})
      : FAnswer(std::move(answer)) {}

  void OnStdOutData(IProcess& process, const String& text) override {
    Output.push_back(text);
    FAnswer(process);
  }
  void OnStdErrData(IProcess&, const String& text) override { Errors.push_back(text); }

  std::vector<String> Output, Errors;

 private:
  const std::function<void(IProcess&)> FAnswer;
};

template <class F> bool HappensSoon(F condition) {
  for (int i = 0; i < 1000 && !condition(); ++i) usleep(10000);
  return condition();
}

TEST(Process, DeliversLinesInBatches) {
  const auto process = Shell(u"seq -f 'line %g' 20; echo no >&2; exit 3");
  const auto callback = New<TCallback>();
  process->SetCallBack(callback);
  EXPECT_EQ(process->Execute(), 3);
  EXPECT_EQ(process->GetLastReturn(), 3);
  const auto lines = [](int first, int last) {
    String text = Format(u"line %d", first);
    while (first < last) text += Format(u"\r\nline %d", ++first);
    return text;
  };
  EXPECT_THAT(callback->Output, ElementsAre(lines(1, 8), lines(9, 16), lines(17, 20)));
  EXPECT_THAT(callback->Errors, ElementsAre(u"no"));
}

TEST(Process, LosesNoOutput) {
  const auto lines = OutputOf(*Shell(u"seq 200000; printf end"));
  ASSERT_EQ(lines.size(), 200001u);
  EXPECT_EQ(lines[199999], u"200000");
  EXPECT_EQ(lines.back(), u"end");
}

TEST(Process, SplitsItsParameters) {
  const std::pair<String, std::vector<String>> cases[] = {
      {u"a  \"b c\" --d=\"e f\"\tg", {u"a", u"b c", u"--d=e f", u"g"}},
      {uR"(a\"b "c\\" d\e "f\\\"g")", {u"a\"b", u"c\\", u"d\\e", u"f\\\"g"}},
      {u"'a b' it's 'it's so' 'c", {u"a b", u"it's", u"it's so", u"'c"}},
      {u"\"\" '' $HOME;*", {u"", u"", u"$HOME;*"}},
  };
  for (const auto& [parameters, expected] : cases) {
    const auto process = TProcess::NewProcess();
    process->SetExecutable(u"printf");
    process->SetParams(u"%s\\n " + parameters);
    EXPECT_EQ(OutputOf(*process), expected) << ToUtf8(parameters);
  }
}

TEST(Process, SaysWhyItCannotStart) {
  const String noFile = u"Failed to execute program. Error : No such file or directory";
  const uint32_t missing = ~TSystemUtils::GetSystemProcessorAffinity();
  const std::pair<std::function<void(IProcess&)>, String> cases[] = {
      {[](IProcess& process) { process.SetExecutable(u"  "); },
       u"IProcess - Executable property not set"},
      {[](IProcess& process) { process.SetInputFile(u"/no/such"); },
       u"IProcess - InputFile not found!"},
      {[](IProcess& process) { process.SetExecutable(u"/no/such"); }, noFile},
      {[](IProcess& process) { process.SetExecutable(u"no-such"); }, noFile},
      {[](IProcess& process) { process.SetStartDir(u"/no/such"); }, noFile},
      {[](IProcess& process) { process.SetImpersonateUser(true); },
       u"Failed to execute program as user. The CreateProcessWithLogonW function is not "
       u"available."},
      {[&](IProcess& process) { process.SetProcessorAffinity(missing); },
       Format(u"Process affinity mask %d is not valid on this system.", missing)},
  };
  for (const auto& [change, expected] : cases) {
    const auto process = Shell(u"");
    process->SetCallBack(New<TCallback>());
    change(*process);
    EXPECT_EQ(MessageOf([&] { process->Execute(); }), u"Exception: " + expected);
    EXPECT_EQ(process->GetLastReturn(), expected == noFile ? ENOENT : 0);
  }
}

TEST(Process, ReadsNames) {
  const auto process = TProcess::NewProcess();
  process->SetExecutable(u"\"/opt/my tool\"");
  EXPECT_EQ(process->GetExecutable(), u"/opt/my tool");
  process->SetImpersonateUserName(u"corp\\builder");
  EXPECT_EQ(process->GetImpersonateUserName(), u"builder@corp");
}

TEST(Process, PreparesTheChild) {
  Environment::Set(u"PROCESS_TEST", u"kept");
  const auto process = Shell(u"echo $FOO $PROCESS_TEST; pwd");
  process->GetEnvironmentVariables()->Add(u"FOO=bar");
  process->SetStartDir(u"/usr");
  EXPECT_THAT(OutputOf(*process), ElementsAre(u"bar kept", u"/usr"));

  // It inherits neither descriptors nor ignored signals.
  const int leaky = open("/dev/null", O_RDONLY);
  const auto before = signal(SIGPIPE, SIG_IGN);
  const auto heir = Shell(u"ls /proc/$$/fd; kill -PIPE $$");
  EXPECT_THAT(OutputOf(*heir), ElementsAre(u"0", u"1", u"2"));
  EXPECT_EQ(heir->GetLastReturn(), 128 + SIGPIPE);
  signal(SIGPIPE, before);
  close(leaky);
}

TEST(Process, GetsPriorityAndProcessors) {
  const uint32_t all = TSystemUtils::GetSystemProcessorAffinity();
  const auto process = Shell(u"until [ $(nice) = 19 ] && [ $(nproc) = 1 ]; do :; done");
  process->SetThreadPriority(TKWExecuteThreadPriority::tpIdle);
  process->SetProcessorAffinity(all & -all);
  process->SetTimeout(30000);
  EXPECT_EQ(process->Execute(), 0);
}

TEST(Process, ReadsItsInput) {
  const auto process = Shell(u"echo ready; od -An -tx1 -N6");
  // The lone line must come while the child waits.
  const auto answer = New<TCallback>([](IProcess& process) { process.WriteLn(u"a"); });
  process->SetCallBack(answer);
  process->SetRedirectStdIn(true);
  EXPECT_EQ(process->Execute(), 0);
  EXPECT_THAT(answer->Output, ElementsAre(u"ready", u" 61 00 0d 00 0a 00"));
  EXPECT_FALSE(process->WriteString(u"late"));

  const auto reader = Shell(u"wc -c");
  EXPECT_THAT(OutputOf(*reader), ElementsAre(u"0"));
  reader->SetInputFile(u"/proc/version");
  EXPECT_NE(OutputOf(*reader)[0], u"0");
}

TEST(Process, ReaderThatGoesEndsNobodyElse) {
  const auto process = Shell(u"exec <&-; echo closed; sleep 0.2");
  const String muchText(1 << 20, u'x');
  const auto callback = New<TCallback>([&](IProcess& process) { process.WriteString(muchText); });
  process->SetCallBack(callback);
  process->SetRedirectStdIn(true);
  EXPECT_EQ(process->Execute(), 0);
  EXPECT_THAT(callback->Output, ElementsAre(u"closed"));
}

TEST(Process, TakesItsChildrenAlong) {
  TEvent terminate;
  const std::function<void(IProcess&)> ways[] = {[](IProcess& process) { process.Terminate(); },
                                                 [&](IProcess&) { terminate.Set(); }};
  for (const auto& way : ways) {
    const auto process = Shell(u"sleep 1000 & echo $!; wait; exit 5");
    const auto callback = New<TCallback>(way);
    process->SetCallBack(callback);
    process->SetTerminateEvent(&terminate);
    EXPECT_EQ(process->Execute(), IProcess::Terminated);
    EXPECT_EQ(process->GetTerminateReturnCode(), IProcess::Terminated);
    ASSERT_EQ(callback->Output.size(), 1u);
    // A zombie has no program any more.
    const auto program = ToUtf8(u"/proc/" + callback->Output[0] + u"/exe");
    EXPECT_TRUE(HappensSoon([&] { return !std::filesystem::exists(program); }));
  }
}

TEST(Process, HasALimitOfTime) {
  const auto process = Shell(u"sleep 1000");
  process->SetTimeout(50);
  EXPECT_EQ(process->Execute(), IProcess::Terminated);
  EXPECT_TRUE(process->GetTimedOut());
}

TEST(Process, LeavesRunningWhatItDoesNotEnd) {
  const String file = u"/tmp/" + NewGuidText();
  const String work = u"sleep 0.2; echo a; echo b; touch '" + file + u"'";
  const auto check = [&](const Ref<IProcess>& process, int expected) {
    process->SetCallBack(New<TCallback>());
    EXPECT_EQ(process->Execute(), expected);
    EXPECT_TRUE(HappensSoon([&] { return FileExists(file); })) << ToUtf8(process->GetParams());
    std::filesystem::remove(ToUtf8(file));
  };
  const auto slow = Shell(work);
  slow->SetTimeout(50);
  slow->SetTerminateOnTimeout(false);
  check(slow, IProcess::StillActive);
  EXPECT_TRUE(slow->GetTimedOut());
  const auto independent = Shell(work);
  independent->SetWaitForCompletion(false);
  check(independent, IProcess::StillActive);
  check(Shell(u"(" + work + u") &"), 0);
}

TEST(Process, HandsOnWhatTheCallbackThrows) {
  const auto process = Shell(u"seq 20000; exit 2");
  const auto callback = New<TCallback>([](IProcess&) { throw EConvertError(u"no"); });
  process->SetCallBack(callback);
  EXPECT_THROW(process->Execute(), EConvertError);
  EXPECT_EQ(process->GetLastReturn(), 2);
}

TEST(Process, LeavesNothingBehind) {
  const auto count = [](const char* folder) {
    return std::distance(std::filesystem::directory_iterator(folder), {});
  };
  const auto countBoth = [&] {
    return std::pair(count("/proc/self/fd"), count("/proc/self/task"));
  };
  OutputOf(*Shell(u""));  // the first thread brings others of the sanitizer
  const auto before = countBoth();
  for (int i = 0; i < 1000; ++i) {
    const auto process = Shell(i % 10 ? u"echo a" : u"sleep 0.1 & echo a");
    process->SetWaitForCompletion(i % 3 != 0);
    process->SetRedirectStdIn(true);
    OutputOf(*process);
  }
  EXPECT_TRUE(HappensSoon([&] { return countBoth() == before; }));
  EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1) << "there are zombies";
}

}  // namespace
}  // namespace Lumra
