#pragma once

#include <functional>

#include "Core/Interfaces/Types.h"

namespace Lumra {

class IKWAction;
class ISteppingTargetState;
enum class TKWActionType;

using TOnSteppingStateChanged = std::function<void(ISteppingTargetState&)>;

/// How far the run of a target is, and which commands it would take now.
class ISteppingTargetState : public virtual IInterface {
 public:
  virtual TTargetState GetRunState() const = 0;
  bool GetIsPaused() const { return GetRunState() == TTargetState::asPaused; }
  bool GetIsPausing() const { return GetRunState() == TTargetState::asPausing; }
  bool GetIsRunning() const { return GetRunState() == TTargetState::asRunning; }
  bool GetIsStepping() const { return GetRunState() == TTargetState::asStepping; }
  bool GetIsStopped() const { return GetRunState() == TTargetState::asStopped; }
  bool GetIsStopping() const { return GetRunState() == TTargetState::asStopping; }
  bool GetIsInteruptedStopping() const { return GetRunState() == TTargetState::asInteruptStopping; }
  bool GetIsInteruptedStopped() const { return GetRunState() == TTargetState::asInteruptStopped; }
  /// Interrupted, or without a next action.
  virtual bool GetIsFinished() const = 0;
  /// Paused, stepping or running.
  virtual bool GetIsDebugging() const = 0;

  virtual bool CanRun() const = 0;
  virtual bool CanStepOver() const = 0;
  virtual bool CanStepInto() const = 0;
  virtual bool CanPause() const = 0;
  virtual bool CanStop() const = 0;
  virtual bool CanTerminateAction() const = 0;
  virtual bool CanSkipPauseInterval() const = 0;

  /// Whether an action has stopped the build, and with which result.
  virtual bool GetBuildStopped() const = 0;
  virtual bool GetBuildStoppedResult() const = 0;
  virtual bool GetRunResult() const = 0;
  // Of the first action that failed.
  virtual String GetErrorActionDesc() const = 0;
  virtual String GetErrorMsgs() const = 0;
  virtual void ResetErrors() = 0;

  virtual TOnSteppingStateChanged GetOnStateChanged() const = 0;
  virtual void SetOnStateChanged(const TOnSteppingStateChanged& handler) = 0;
  /// Changes call the handler only through this.
  virtual void SendStateUpdate() = 0;
  virtual Ref<ISteppingTargetState> Clone() const = 0;
};

/// For those who run the target.
class ISteppingTargetStateSetter : public virtual ISteppingTargetState {
 public:
  virtual void SetTo(TTargetState state) = 0;
  virtual void SetRunResult(bool result) = 0;
  virtual void SetBuildStopped(bool isStopped) = 0;
  virtual void SetBuildStoppedResult(bool result) = 0;
  virtual bool GetCanTerminate() const = 0;
  virtual void SetCanTerminate(bool canTerminate) = 0;
  virtual void SetErrorActionDesc(const String& description) = 0;
  virtual void SetErrorMsgs(const String& messages) = 0;
  virtual void Reset() = 0;
  virtual void ResetBuildStatus() = 0;
};

/// Knows what the commands depend on: the action at work and the next one.
class ITargetRunnerStateSetter : public virtual ISteppingTargetStateSetter {
 public:
  /// None when there is none; the next one too.
  virtual void SetCurrentAction(const IKWAction* action) = 0;
  virtual bool GetHasCurrentAction() const = 0;
  virtual TKWActionType GetCurrentActionType() const = 0;
  virtual bool GetCurrentActionCanTerminate() const = 0;
  virtual bool GetCurrentActionEngineIsRunning() const = 0;
  virtual bool GetCurrentActionCanSkipPause() const = 0;
  virtual void SetCurrentActionCanSkipPause(bool canSkip) = 0;
  virtual void SetNextAction(const IKWAction* action) = 0;
  virtual bool GetHasNextAction() const = 0;
  virtual TKWActionType GetNextActionType() const = 0;
};

}  // namespace Lumra
