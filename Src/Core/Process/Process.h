#pragma once

#include "Base/Encoding.h"
#include "Base/StringList.h"
#include "Base/Threads.h"
#include "Core/Process/ErrorDialogMonitor.h"

namespace Lumra {

class IProcess;

/// Receives what a child process prints: some lines at a time, with line breaks between them. One
/// call follows the other, most of them on another thread than that in Execute.
class IStdIOCallback : public virtual IInterface {
 public:
  virtual void OnStdOutData(IProcess& process, const String& text) = 0;
  virtual void OnStdErrData(IProcess& process, const String& text) = 0;
};

enum class TKWExecuteThreadPriority { tpNormal, tpAboveNormal, tpBelowNormal, tpIdle };

/// Runs a program. Other threads may meanwhile write to it, terminate it and set its event.
class IProcess : public virtual IInterface {
 public:
  /// Returns the exit code, or StillActive for a program that goes on. Its output is captured only
  /// if someone waits for its end and there is a callback. What that throws comes out at the end.
  virtual int Execute() = 0;
  /// Adds each line to the list in place of the callback.
  virtual int ExecuteAndCapture(TStringList& output) = 0;
  static constexpr int StillActive = 259;
  /// The exit code of a program that was terminated.
  static constexpr int Terminated = 1001;

  /// With all that it has started.
  virtual void Terminate() = 0;
  /// As UTF-16. False if the program does not run or its input is not redirected.
  virtual bool WriteString(const String& text) = 0;
  virtual bool WriteLn(const String& text) = 0;

  // Of the last run. The return is the error of the system if the program could not be started.
  virtual int GetLastReturn() const = 0;
  virtual String GetLastErrorMessage() const = 0;
  virtual bool GetTimedOut() const = 0;
  virtual int GetProcessID() const = 0;
  virtual Ref<IKWDialogMonitor> GetErrorDialogMonitor() const = 0;

  /// Sought along the PATH if no folder is named. One pair of quotes around it is removed.
  virtual String GetExecutable() const = 0;
  virtual void SetExecutable(const String& fileName) = 0;
  /// As they are written on a command line.
  virtual String GetParams() const = 0;
  virtual void SetParams(const String& params) = 0;
  /// The current folder if empty.
  virtual String GetStartDir() const = 0;
  virtual void SetStartDir(const String& folder) = 0;
  /// To be filled with "Name=Value" lines, which change the environment that the program gets.
  virtual Ref<TStringList> GetEnvironmentVariables() const = 0;
  virtual bool GetHideWindow() const = 0;
  virtual void SetHideWindow(bool isHidden) = 0;
  virtual TKWExecuteThreadPriority GetThreadPriority() const = 0;
  virtual void SetThreadPriority(TKWExecuteThreadPriority priority) = 0;
  /// A bit for each processor, 0 for all.
  virtual uint32_t GetProcessorAffinity() const = 0;
  virtual void SetProcessorAffinity(uint32_t mask) = 0;

  virtual bool GetWaitForCompletion() const = 0;
  virtual void SetWaitForCompletion(bool waits) = 0;
  /// In milliseconds, 0 for no limit.
  virtual uint32_t GetTimeout() const = 0;
  virtual void SetTimeout(uint32_t milliseconds) = 0;
  virtual bool GetTerminateOnTimeout() const = 0;
  virtual void SetTerminateOnTimeout(bool terminates) = 0;
  /// Terminates the program once it is set. The caller keeps it.
  virtual TEvent* GetTerminateEvent() const = 0;
  virtual void SetTerminateEvent(TEvent* event) = 0;
  virtual int GetTerminateReturnCode() const = 0;
  virtual void SetTerminateReturnCode(int code) = 0;
  virtual bool GetUseDialogMonitor() const = 0;
  virtual void SetUseDialogMonitor(bool isUsed) = 0;

  virtual Ref<IStdIOCallback> GetCallBack() const = 0;
  virtual void SetCallBack(const Ref<IStdIOCallback>& callBack) = 0;
  virtual bool GetRedirectStdOut() const = 0;
  virtual void SetRedirectStdOut(bool isRedirected) = 0;
  virtual bool GetRedirectStdErr() const = 0;
  virtual void SetRedirectStdErr(bool isRedirected) = 0;
  virtual bool GetRedirectStdIn() const = 0;
  virtual void SetRedirectStdIn(bool isRedirected) = 0;
  /// What the program reads, in place of what is written to it.
  virtual String GetInputFile() const = 0;
  virtual void SetInputFile(const String& fileName) = 0;
  /// Of the output.
  virtual TEncoding GetEncoding() const = 0;
  virtual void SetEncoding(TEncoding encoding) = 0;

  // A logon as another user. "Domain\User" becomes "User@Domain".
  virtual bool GetImpersonateUser() const = 0;
  virtual void SetImpersonateUser(bool isImpersonated) = 0;
  virtual String GetImpersonateUserName() const = 0;
  virtual void SetImpersonateUserName(const String& name) = 0;
  virtual String GetImpersonateUserPassword() const = 0;
  virtual void SetImpersonateUserPassword(const String& password) = 0;
  virtual bool GetImpersonateUserNetCredsOnly() const = 0;
  virtual void SetImpersonateUserNetCredsOnly(bool isForNetworkOnly) = 0;

  virtual int GetRefCount() const noexcept = 0;
};

struct TProcess {
  static Ref<IProcess> NewProcess();
};

namespace Process {

void RegisterTypes();

}  // namespace Process

}  // namespace Lumra
