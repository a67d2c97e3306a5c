#pragma once

#include <functional>

#include "Core/Interfaces/Types.h"

namespace Lumra {

class IKWAction;
class IKWApplicationInstance;
class IStepper;
class ISteppingTargetState;
class ITarget;
class ITargetParamValueList;
class IVariableNameSpace;
class TEvent;

/// Runs a method on the main thread and waits for it.
using TKWSyncMethod = std::function<void(const std::function<void()>& method)>;

// How a host opens included projects, so that it can show them. None stands for "not opened".
using TOnOpenProject = std::function<Ref<IKWApplicationInstance>(
    const String& projectFile, const Ref<IKWApplicationInstance>& parent, bool useLogFile,
    bool hookNamespace)>;
using TOnReleaseProject =
    std::function<bool(const String& projectFile, const String& parentProjectFile)>;
using TOnProjectReady = std::function<void(const Ref<IKWApplicationInstance>& application)>;

/// What a nested run leaves to its caller. At first it is that of a run which died.
struct TRunOutcome {
  bool RunResult = false;
  bool IsPaused = false;
  bool IsBuildStopped = true;
  bool BuildStoppedResult = false;
  bool IsInterrupted = false;
  String ErrorMsgs = {};
  String ErrorActionDesc = {};
};

/// What the stepper can drive: a project, the dependencies of a target, or the target itself.
class IStepperTarget : public virtual IInterface {
 public:
  virtual Ref<ITarget> GetTarget() const = 0;
  virtual Ref<ITargetParamValueList> GetParamValues() const = 0;
  /// Copies the list.
  virtual void SetParamValues(const ITargetParamValueList& values) = 0;
  virtual Ref<IVariableNameSpace> GetVariableNamespace() const = 0;
  virtual void SetVariableNamespace(const Ref<IVariableNameSpace>& variables) = 0;
  virtual Ref<ISteppingTargetState> GetStepState() = 0;
  virtual bool GetRunResult() const = 0;
  virtual void UpdateRunState(const TRunOutcome& outcome) = 0;

  // On the thread of the run. Without a first action it begins with that of the target.
  virtual void ProcessCommands(IStepper& stepper, TSteppingMode initialMode,
                               const Ref<IKWAction>& firstAction) = 0;
  virtual TSteppingCommand WaitForCommand() = 0;
  virtual bool TrySetNextActionToFirstAction() = 0;
  virtual void HandleInteruptWithStop(IStepper& stepper) = 0;

  // From other threads.
  virtual void SendRunCommand() = 0;
  virtual void SendStepOverCommand() = 0;
  virtual void SendStepIntoCommand() = 0;
  virtual void InteruptWithPause() = 0;
  virtual void InteruptWithStop() = 0;
  virtual void InteruptWithTerminateAction() = 0;
  virtual void InteruptWithSkipPauseInterval() = 0;
};

/// Drives a run like a debugger: hands the commands of the host to the innermost target at work.
class IStepper : public virtual IInterface {
 public:
  /// The base target gets the commands while no other is at work.
  virtual void Init(const Ref<IStepperTarget>& baseTarget) = 0;
  virtual void Reset() = 0;
  /// Runs the target on this thread until it ends. The target below takes over the outcome.
  virtual void ProcessCommands(const Ref<IStepperTarget>& target, TSteppingMode mode,
                               const Ref<IKWAction>& firstAction) = 0;
  virtual TSteppingMode GetStepMode() const = 0;
  /// The base target has changed, and so perhaps the commands that it takes.
  virtual void TargetUpdated() = 0;
  /// Set once the run has to end, or none.
  virtual std::shared_ptr<TEvent> GetCancellationToken() const = 0;

  // The targets at work, innermost on top. None when there is none.
  virtual void PushTarget(const Ref<IStepperTarget>& target) = 0;
  virtual Ref<IStepperTarget> PopTarget() = 0;
  virtual Ref<IStepperTarget> PeekTarget() const = 0;
  virtual int TargetCount() const = 0;
  virtual void UpdateStackTarget(const TRunOutcome& outcome) = 0;

  // These run what the host has set, or the method, on the main thread and wait for it.
  virtual Ref<IKWApplicationInstance> OpenProject(const String& projectFile,
                                                  const Ref<IKWApplicationInstance>& parent,
                                                  bool useLogFile, bool hookNamespace) = 0;
  virtual bool ReleaseProject(const IKWApplicationInstance& application,
                              const IKWApplicationInstance& parent) = 0;
  virtual void ProjectReady(const Ref<IKWApplicationInstance>& application) = 0;
  virtual void InternalSync(const std::function<void()>& method) = 0;
  virtual TOnOpenProject GetOnOpenProject() const = 0;
  virtual void SetOnOpenProject(const TOnOpenProject& handler) = 0;
  virtual TOnReleaseProject GetOnReleaseProject() const = 0;
  virtual void SetOnReleaseProject(const TOnReleaseProject& handler) = 0;
  virtual TOnProjectReady GetOnProjectReady() const = 0;
  virtual void SetOnProjectReady(const TOnProjectReady& handler) = 0;
};

/// The targets that one chain of calls has run, each once.
class ITargetDependencyChain : public virtual IInterface {
 public:
  virtual bool HasRun(StringView targetID) const = 0;
  virtual void MarkAsRun(const String& targetID) = 0;
  /// Begins a chain of its own, until the former one is restored.
  virtual void Reset() = 0;
  virtual void Restore() = 0;
};

/// The targets at work in the whole run.
class ITargetsRunning : public virtual IInterface {
 public:
  /// Whether it was at work already.
  virtual bool MarkRunning(const String& targetID) = 0;
  virtual void UnmarkRunning(StringView targetID) = 0;
};

}  // namespace Lumra
