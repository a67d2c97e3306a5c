// A walk through the run-time layer: a class that describes itself, what others can do with it
// then, and a task that works for the program meanwhile.
#include <iostream>

#include "Base/ClassInfo.h"
#include "Base/Format.h"
#include "Base/Tasks.h"
#include "Platform/ScriptLanguage.h"

using namespace Lumra;

static void Print(StringView line) { std::cout << ToUtf8(line) << "\n"; }

/// Something that a build does.
class TStep : public TWeakReferencedObject {
 public:
  static void Describe(TDescription<TStep, TWeakReferencedObject>& info) {
    info.Published(u"Title", &TStep::FTitle).IsPublished = false;  // its descendants decide
  }
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TStep>(); }

 private:
  String FTitle = u"Untitled";
};

enum class TOptimize { opNone, opSize, opSpeed };
enum class TWarning { waUnused, waShadow, waConversion };
struct TWarnings : TSet<TWarning> {
  using TSet::TSet;
};

class TCompileStep : public TStep {
 public:
  static void Describe(TDescription<TCompileStep, TStep>& info) {
    using T = TCompileStep;
    info.Published(u"Title");
    info.Published(u"Source", &T::FSource);
    info.Published(u"IsQuiet", &T::FIsQuiet);
    info.Published(u"Optimize", &T::FOptimize);
    info.Published(u"Warnings", &T::FWarnings);
    info.Method(u"CommandLine", &T::CommandLine, u"Compiler");
  }
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TCompileStep>(); }

 private:
  String CommandLine(const String& compiler) const {
    const StringView options[] = {u"", u"-Os ", u"-O2 "};
    return Format(u"%s %s%s", compiler, options[int(FOptimize)], FSource);
  }

  String FSource = u"main.cpp";
  bool FIsQuiet = false;
  TOptimize FOptimize = TOptimize::opNone;
  TWarnings FWarnings = {TWarning::waUnused};
};

/// Compiles on a thread of its own.
class TCompiler : public TTaskWorker {
 public:
  enum { Compile, Compiled };

  void HandleMessage(const TTaskMessage& message) override {
    const String& command = message.Get<String>();
    // Only the main thread may talk to the user.
    MainThread::Synchronize([&] { Print(u"  The main thread shows: " + command); });
    SendToOwner({Compiled, Format(u"%d characters compiled", command.size())});
  }
};

int main() {
  const auto step = New<TCompileStep>();
  const auto& properties = step->GetClassInfo().Properties;

  Print(u"Editors and files see properties as text, and set them by it:");
  properties.Find(u"Title")->SetText(*step, u"Compile the program");
  properties.Find(u"IsQuiet")->SetText(*step, u"True");
  properties.Find(u"Warnings")->SetText(*step, u"[waShadow,waConversion]");
  for (const TPropertyInfo* property : properties.Sorted) {
    Print(Format(u"  %-8s: %-9s = %s", property->Name, property->Type->Name,
                 property->GetText(*step)));
  }

  Print(u"Scripts use the same object by the names of its members:");
  const auto language = CreateScriptLanguage(u"JavaScript");
  language->AddNamedItem(u"Step", DispatchFor(step), false);
  const String command = language->Eval(u"Step.Optimize = 2; Step.CommandLine('g++')").AsText();
  Print(u"  " + command);

  Print(u"A task works on a thread of its own, and reports when it is asked:");
  TTaskEventMonitor monitor(
      [](const TTaskMessage& message) { Print(u"  It reports: " + message.Get<String>()); },
      [](std::exception_ptr) { Print(u"  It has ended."); });
  TTask task(u"Compiler", New<TCompiler>());
  monitor.Monitor(task);
  task.Run();
  task.Send({TCompiler::Compile, command});
  task.Terminate();
  monitor.Pump();
}
