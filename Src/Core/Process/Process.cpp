#include "Core/Process/Process.h"

#include <unistd.h>

#include <chrono>
#include <climits>

#include "Base/Format.h"
#include "Base/Paths.h"
#include "Core/IoC/IoC.h"
#include "Core/Process/PipeReader.h"
#include "Core/Utils/OSInfo.h"
#include "Core/Utils/Strings.h"
#include "Platform/Processes.h"

namespace Lumra {

namespace {

/// The lines of one stream on their way to the caller. They go in batches, so that a chatty program
/// does not flood the receiver, but none waits for long.
class TOutput {
 public:
  using TDeliverProc = std::function<void(const String& text)>;

  TOutput(TEncoding encoding, int batchSize, TDeliverProc deliver)
      : FReader(encoding, [this](const String& line) { Add(line); }),
        FBatchSize(batchSize),
        FDeliver(std::move(deliver)) {}
  TOutput(const TOutput&) = delete;

  void Read(std::string_view bytes) { FReader.Read(bytes); }
  /// Milliseconds until the batch must go.
  int GetDelay() const {
    using namespace std::chrono;
    if (!FLines) return Forever;
    const auto passed = duration_cast<milliseconds>(steady_clock::now() - FLastDelivery).count();
    return int(std::max<int64_t>(60 - passed, 0));
  }
  void DeliverIfDue() {
    if (GetDelay() == 0) Deliver();
  }
  void ShutDown() {
    FReader.ShutDown();
    if (FLines) Deliver();
  }

 private:
  void Add(const String& line) {
    if (FLastDelivery == TTime()) FLastDelivery = TTime::clock::now();
    if (FLines++) FText += LineBreak;
    FText += line;
    if (FLines == FBatchSize) Deliver();
  }
  void Deliver() {
    FLines = 0;
    FLastDelivery = TTime::clock::now();
    FDeliver(FText);
    FText.clear();
  }

  using TTime = std::chrono::steady_clock::time_point;

  TKWPipeReader FReader;
  const int FBatchSize;
  const TDeliverProc FDeliver;
  String FText;
  int FLines = 0;
  TTime FLastDelivery;
};

class TKWProcess : public TWeakReferencedObject, public virtual IProcess {
 public:
  int Execute() override { return Execute(nullptr); }
  int ExecuteAndCapture(TStringList& output) override { return Execute(&output); }
  void Terminate() override;
  bool WriteString(const String& text) override;
  bool WriteLn(const String& text) override { return WriteString(text + String(LineBreak)); }

  int GetLastReturn() const override { return FLastReturn; }
  String GetLastErrorMessage() const override { return SystemErrorText(FLastReturn); }
  bool GetTimedOut() const override { return FTimedOut; }
  int GetProcessID() const override { return FProcessID; }
  Ref<IKWDialogMonitor> GetErrorDialogMonitor() const override { return FErrorDialogMonitor; }

  String GetExecutable() const override { return FExecutable; }
  void SetExecutable(const String& fileName) override;
  String GetParams() const override { return FParams; }
  void SetParams(const String& params) override { FParams = params; }
  String GetStartDir() const override { return FStartDir; }
  void SetStartDir(const String& folder) override { FStartDir = folder; }
  Ref<TStringList> GetEnvironmentVariables() const override { return FEnvironmentVariables; }
  bool GetHideWindow() const override { return FHideWindow; }
  void SetHideWindow(bool isHidden) override { FHideWindow = isHidden; }
  TKWExecuteThreadPriority GetThreadPriority() const override { return FThreadPriority; }
  void SetThreadPriority(TKWExecuteThreadPriority priority) override { FThreadPriority = priority; }
  uint32_t GetProcessorAffinity() const override { return FProcessorAffinity; }
  void SetProcessorAffinity(uint32_t mask) override { FProcessorAffinity = mask; }

  bool GetWaitForCompletion() const override { return FWaitForCompletion; }
  void SetWaitForCompletion(bool waits) override { FWaitForCompletion = waits; }
  uint32_t GetTimeout() const override { return FTimeout; }
  void SetTimeout(uint32_t milliseconds) override { FTimeout = milliseconds; }
  bool GetTerminateOnTimeout() const override { return FTerminateOnTimeout; }
  void SetTerminateOnTimeout(bool terminates) override { FTerminateOnTimeout = terminates; }
  TEvent* GetTerminateEvent() const override { return FTerminateEvent; }
  void SetTerminateEvent(TEvent* event) override { FTerminateEvent = event; }
  int GetTerminateReturnCode() const override { return FTerminateReturnCode; }
  void SetTerminateReturnCode(int code) override { FTerminateReturnCode = code; }
  bool GetUseDialogMonitor() const override { return FUseDialogMonitor; }
  void SetUseDialogMonitor(bool isUsed) override { FUseDialogMonitor = isUsed; }

  Ref<IStdIOCallback> GetCallBack() const override { return FCallBack; }
  void SetCallBack(const Ref<IStdIOCallback>& callBack) override { FCallBack = callBack; }
  bool GetRedirectStdOut() const override { return FRedirectStdOut; }
  void SetRedirectStdOut(bool isRedirected) override { FRedirectStdOut = isRedirected; }
  bool GetRedirectStdErr() const override { return FRedirectStdErr; }
  void SetRedirectStdErr(bool isRedirected) override { FRedirectStdErr = isRedirected; }
  bool GetRedirectStdIn() const override { return FRedirectStdIn; }
  void SetRedirectStdIn(bool isRedirected) override { FRedirectStdIn = isRedirected; }
  String GetInputFile() const override { return FInputFile; }
  void SetInputFile(const String& fileName) override { FInputFile = fileName; }
  TEncoding GetEncoding() const override { return FEncoding; }
  void SetEncoding(TEncoding encoding) override { FEncoding = encoding; }

  bool GetImpersonateUser() const override { return FImpersonateUser; }
  void SetImpersonateUser(bool isImpersonated) override { FImpersonateUser = isImpersonated; }
  String GetImpersonateUserName() const override { return FImpersonateUserName; }
  void SetImpersonateUserName(const String& name) override;
  String GetImpersonateUserPassword() const override { return FImpersonateUserPassword; }
  void SetImpersonateUserPassword(const String& text) override { FImpersonateUserPassword = text; }
  bool GetImpersonateUserNetCredsOnly() const override { return FImpersonateUserNetCredsOnly; }
  void SetImpersonateUserNetCredsOnly(bool isOnly) override {
    FImpersonateUserNetCredsOnly = isOnly;
  }

  int GetRefCount() const noexcept override { return TWeakReferencedObject::GetRefCount(); }

 private:
  int Execute(TStringList* output);
  std::shared_ptr<TChildProcess> Start(const TCommand& command);
  void SetChild(const std::shared_ptr<TChildProcess>& child);
  int Capture(TChildProcess& child, TStringList* output);
  int Wait(TChildProcess& child);

  String FExecutable, FParams, FStartDir, FInputFile;
  Ref<TStringList> FEnvironmentVariables = New<TStringList>();
  bool FHideWindow = true;
  TKWExecuteThreadPriority FThreadPriority = TKWExecuteThreadPriority::tpNormal;
  uint32_t FProcessorAffinity = 0;
  bool FWaitForCompletion = true;
  uint32_t FTimeout = 0;
  bool FTerminateOnTimeout = true;
  TEvent* FTerminateEvent = nullptr;
  std::atomic<int> FTerminateReturnCode = 999;
  bool FUseDialogMonitor = false;
  Ref<IStdIOCallback> FCallBack;
  bool FRedirectStdOut = true, FRedirectStdErr = true, FRedirectStdIn = false;
  TEncoding FEncoding = TEncoding::Console();
  bool FImpersonateUser = false, FImpersonateUserNetCredsOnly = false;
  String FImpersonateUserName, FImpersonateUserPassword;

  int FLastReturn = 0;
  std::atomic<bool> FTimedOut = false;
  std::exception_ptr FFailure;  // of the callback
  std::atomic<int> FProcessID = 0;
  Ref<IKWDialogMonitor> FErrorDialogMonitor;

  std::mutex FLock;
  std::weak_ptr<TChildProcess> FChild;  // while someone waits for it
};

void TKWProcess::SetExecutable(const String& fileName) { FExecutable = StripQuotes(fileName); }

void TKWProcess::SetImpersonateUserName(const String& name) {
  const size_t end = name.find(u'\\');
  FImpersonateUserName =
      end == name.npos ? name : name.substr(end + 1) + u'@' + name.substr(0, end);
}

void TKWProcess::SetChild(const std::shared_ptr<TChildProcess>& child) {
  const std::lock_guard lock(FLock);
  FChild = child;
}

void TKWProcess::Terminate() {
  const std::lock_guard lock(FLock);
  const auto child = FChild.lock();
  if (!child) return;
  child->Kill(Terminated);
  FTerminateReturnCode = Terminated;
}

bool TKWProcess::WriteString(const String& text) {
  const std::lock_guard lock(FLock);
  const auto child = FChild.lock();
  return child && child->Write(TEncoding::UTF16LE.Encode(text));
}

int TKWProcess::Execute(TStringList* output) {
  FLastReturn = 0;
  FTimedOut = false;
  if (Trim(FExecutable).empty()) throw Exception(u"IProcess - Executable property not set");

  TCommand command;
  command.CommandLine = DoubleQuoteString(FExecutable, true) + u' ' + FParams;
  command.Folder = FStartDir;
  if (FEnvironmentVariables->GetCount() > 0) {
    TEnvBlock environment;
    environment.LoadCurrentEnvironmentBlock();
    environment.ApplyValues(*FEnvironmentVariables);
    command.Variables = environment.GetEnvironmentBlock();
  }

  const bool isCaptured = FWaitForCompletion && (output || FCallBack);
  std::optional<TFileStream> inputFile;
  if (isCaptured) {
    if (!Trim(FInputFile).empty()) {
      if (!FileExists(FInputFile)) throw Exception(u"IProcess - InputFile not found!");
      command.Input = inputFile.emplace(FInputFile, TFileMode::Read).GetHandle();
    } else if (FRedirectStdIn) {
      command.Input = TCommand::Pipe;
    }
    if (FRedirectStdOut || FRedirectStdErr) {
      command.Output = FRedirectStdOut ? TCommand::Pipe : STDOUT_FILENO;
      command.Error = FRedirectStdErr ? TCommand::Pipe : STDERR_FILENO;
    }
  }

  const auto child = Start(command);
  if (FWaitForCompletion) {
    SetChild(child);
    FLastReturn = isCaptured ? Capture(*child, output) : Wait(*child);
    SetChild(nullptr);
  } else {
    FLastReturn = StillActive;
  }
  TChildProcess::LeaveRunning(child);
  if (FFailure) std::rethrow_exception(std::exchange(FFailure, nullptr));
  return FLastReturn;
}

std::shared_ptr<TChildProcess> TKWProcess::Start(const TCommand& command) {
  if (FImpersonateUser) {
    throw Exception(
        u"Failed to execute program as user. The CreateProcessWithLogonW function is not "
        u"available.");
  }
  if (FProcessorAffinity & ~TSystemUtils::GetSystemProcessorAffinity()) {
    throw Exception(
        Format(u"Process affinity mask %d is not valid on this system.", FProcessorAffinity));
  }
  std::shared_ptr<TChildProcess> child;
  try {
    child = std::make_shared<TChildProcess>(command);
  } catch (const EOSError& error) {
    FLastReturn = error.GetErrorCode();
    throw Exception(u"Failed to execute program. Error : " + error.GetMessage());
  }
  FProcessID = child->GetID();
  static constexpr int Priorities[] = {0, -7, 10, 19};
  if (const int priority = Priorities[int(FThreadPriority)]) child->SetPriority(priority);
  if (FProcessorAffinity) child->SetProcessors(FProcessorAffinity);
  FErrorDialogMonitor = FUseDialogMonitor ? CreateDialogMonitor(child) : nullptr;
  return child;
}

int TKWProcess::Capture(TChildProcess& child, TStringList* list) {
  const auto deliver = [&](const String& text, auto callBack) {
    try {
      if (list) {
        list->Add(text);
      } else {
        (*FCallBack.*callBack)(*this, text);
      }
    } catch (...) {
      // The child must find a reader all the same.
      if (!FFailure) FFailure = std::current_exception();
    }
  };
  const int batchSize = list ? 1 : 8;
  TOutput output(FEncoding, batchSize,
                 [&](const String& text) { deliver(text, &IStdIOCallback::OnStdOutData); });
  TOutput error(FEncoding, batchSize,
                [&](const String& text) { deliver(text, &IStdIOCallback::OnStdErrData); });
  const auto read = [&](TChildProcess::TStandardStream stream, std::string_view bytes) {
    (stream == TChildProcess::Output ? output : error).Read(bytes);
  };

  TEvent stop(TEvent::Manual);
  TThread reader(u"ProcessReader", [&] {
    // Forever is the largest as an unsigned number.
    const auto delay = [&] { return int(std::min<unsigned>(output.GetDelay(), error.GetDelay())); };
    while (child.ServePipes(stop, delay(), read)) {
      output.DeliverIfDue();
      error.DeliverIfDue();
    }
  });
  const int result = Wait(child);
  stop.Set();
  reader.Join();
  // What the child wrote at last is still there.
  child.ReadRest(read);
  output.ShutDown();
  error.ShutDown();
  return result;
}

int TKWProcess::Wait(TChildProcess& child) {
  const int limit = FTimeout ? int(std::min<uint32_t>(FTimeout, INT_MAX)) : Forever;
  const int ready = FTerminateEvent ? WaitForAny({child.GetEnd(), *FTerminateEvent}, limit)
                                    : WaitForAny({child.GetEnd()}, limit);
  FTimedOut = ready < 0;
  if (FTimedOut && !FTerminateOnTimeout) return StillActive;
  if (ready != 0) Terminate();
  return child.GetExitCode();
}

}  // namespace

Ref<IProcess> TProcess::NewProcess() { return TCoreIoC::Resolve<IProcess>(); }

void Process::RegisterTypes() { TCoreIoCRegister::RegisterType<IProcess, TKWProcess>(); }

}  // namespace Lumra
