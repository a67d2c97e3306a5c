#include <sys/mman.h>

#include "Base/Environment.h"
#include "Core/Scripting/Objects/TextStream.h"
#include "Core/Scripting/ScriptStop.h"
#include "Core/Utils/Path.h"
#include "Platform/Processes.h"

namespace Lumra {

namespace {

/// With "%NAME%" replaced by the variable of the environment; a name that there is none of stays.
String ExpandVariables(const String& text) {
  String result;
  for (size_t place = 0; place < text.size();) {
    const size_t start = text.find(u'%', place), end = text.find(u'%', start + 1);
    if (start == text.npos || end == text.npos) return result + text.substr(place);
    const auto value = Environment::Get(text.substr(start + 1, end - start - 1));
    result += text.substr(place, start - place);
    result += value ? *value : text.substr(start, end - start);
    place = value ? end + 1 : end;
  }
  return result;
}

/// Or for the end of the script, which ends the program too.
int WaitForEnd(TChildProcess& child) {
  constexpr int Stopped = 999;
  TEvent* const stop = TScriptStop::Get();
  if (stop && WaitForAny({*stop, child.GetEnd()}) == 0) child.Kill(Stopped);
  return child.GetExitCode();
}

/// A program that Exec has started.
class TExecution : public TWeakReferencedObject {
 public:
  static void Describe(TDescription<TExecution, TWeakReferencedObject>& info) {
    using T = TExecution;
    info.Published(u"Status", &T::GetStatus);
    info.Published(u"ExitCode", &T::GetExitCode);
    info.Published(u"ProcessID", &T::GetProcessID);
    info.Published(u"StdOut", &T::GetOutput);
    info.Published(u"StdErr", &T::GetErrors);
    info.Method(u"Terminate", &T::Terminate);
  }
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TExecution>(); }

  explicit TExecution(const String& commandLine) {
    TCommand command = {.CommandLine = commandLine};
    command.Output = FOutput.File.GetHandle();
    command.Error = FErrors.File.GetHandle();
    FChild = std::make_shared<TChildProcess>(command);
  }
  ~TExecution() override { TChildProcess::LeaveRunning(FChild); }

 private:
  /// What the program writes, read by the script once it has ended.
  struct TOutput {
    TFileStream File{memfd_create("output", MFD_CLOEXEC)};
    Ref<TTextStream> Text;
  };

  bool HasEnded() { return WaitForAny({FChild->GetEnd()}, 0) == 0; }
  int GetStatus() { return HasEnded(); }
  int GetExitCode() { return HasEnded() ? FChild->GetExitCode() : 0; }
  int GetProcessID() { return FChild->GetID(); }
  Ref<IInterface> Read(TOutput& output) {
    if (!output.Text) {
      WaitForEnd(*FChild);
      output.File.SetPosition(0);
      output.Text = New<TTextStream>(TEncoding::Console().Decode(output.File.ReadToEnd()));
    }
    return output.Text;
  }
  Ref<IInterface> GetOutput() { return Read(FOutput); }
  Ref<IInterface> GetErrors() { return Read(FErrors); }
  void Terminate() { FChild->Kill(1); }

  TOutput FOutput, FErrors;
  std::shared_ptr<TChildProcess> FChild;
};

/// There is one environment, that of this process and its children, whatever kind is asked for.
class TShellEnvironment : public TWeakReferencedObject {
 public:
  static void Describe(TDescription<TShellEnvironment, TWeakReferencedObject>& info) {
    using T = TShellEnvironment;
    info.Indexed(u"Item", &T::GetItem, &T::SetItem, u"Name").IsDefault = true;
    info.Method(u"Remove", &T::Remove, u"Name");
    info.Method(u"_NewEnum", &T::GetAll);
  }
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TShellEnvironment>(); }

 private:
  String GetItem(const String& name) { return Environment::Get(name).value_or(String()); }
  void SetItem(const String& name, const String& value) { Environment::Set(name, value); }
  void Remove(const String& name) { Environment::Remove(name); }
  Variant GetAll() {
    const auto all = Environment::GetAll();
    return Variant(std::vector<Variant>(all.begin(), all.end()));
  }
};

/// "WScript.Shell"
class TShell : public TWeakReferencedObject {
 public:
  static void Describe(TDescription<TShell, TWeakReferencedObject>& info) {
    using T = TShell;
    info.Published(u"CurrentDirectory", &T::GetFolder, &T::SetFolder);
    info.Method(u"Run", &T::Run);
    info.Method(u"Exec", &T::Exec, u"Command");
    info.Method(u"ExpandEnvironmentStrings", &T::Expand, u"Text");
    info.Method(u"Environment", &T::GetEnvironment);
  }
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TShell>(); }

 private:
  String GetFolder() const { return TPathUtils::GetCurrentDir(); }
  void SetFolder(const String& folder) {
    if (chdir(RealPath(folder).c_str()) != 0) RaiseScriptError(PathNotFound);
  }
  /// The exit code if it is to wait for that. There is no window to show.
  Variant Run(TArguments arguments) {
    const TOptionalArguments given(arguments, 1, 3);
    const auto child = std::make_shared<TChildProcess>(
        TCommand{.CommandLine = ExpandVariables(given.Get<String>(0))});
    if (!given.Get(2, false)) {
      TChildProcess::LeaveRunning(child);
      return 0;
    }
    return WaitForEnd(*child);
  }
  Ref<IInterface> Exec(const String& command) { return New<TExecution>(ExpandVariables(command)); }
  String Expand(const String& text) { return ExpandVariables(text); }
  Variant GetEnvironment(TArguments) { return Ref<IInterface>(New<TShellEnvironment>()); }
};

}  // namespace

void RegisterShell(ICoreScriptingService& service) {
  service.RegisterObjectMaker(u"WScript.Shell", [] { return New<TShell>(); });
}

}  // namespace Lumra
