#include <signal.h>

#include "Lumra/Base/Format.h"
#include "Lumra/Core/Scripting/Managed/Register.h"
#include "Tests/Core/ProjectFiles.h"

namespace Lumra {
namespace {

/// The library lives in processes of others.
class Guest : public TProjectFiles {};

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
  const auto run = [&](StringView language, StringView script) {
    Write(u"A.kwp8", {u"Seen"},
          Format(u"action.delay; begin; delay = 0; action.script; begin; name = BeforeAction; "
                 u"scriptlanguage = %s; script > ; beginscript; %s; endscript; end; end; ",
                 language, script));
    Open(u"A.kwp8");
    EXPECT_THAT(Run(), testing::Contains(u"I " + String(language)));
  };
  const auto before = GetSignalHandlers();
  run(u"JavaScript", u"Action.Echo('JavaScript')");
  run(u"Python", u"Action.Echo('Python')");
  const auto after = GetSignalHandlers();
  for (int signal = 1; signal < SIGRTMIN; ++signal) {
    EXPECT_EQ(after[signal], before[signal]) << strsignal(signal);
  }
}

}  // namespace
}  // namespace Lumra
