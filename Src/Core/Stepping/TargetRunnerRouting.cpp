#include "Core/Interfaces/FlowControl.h"
#include "Core/Stepping/TargetRunner.h"

namespace Lumra {

using enum TKWActionStatus;
using enum TKWActionType;

bool TTargetRunner::GetExceptionOccurred() const {
  return !FBlocks.empty() && FBlocks.back().ExceptionOccurred();
}

void TTargetRunner::EnterBlock(const Ref<IKWAction>& action) {
  const TKWActionType type = action->GetActionType();
  // A Try that runs once more keeps its block.
  if (type == atTryAction && (FBlocks.empty() || FBlocks.back().GetTryAction() != action)) {
    action->SetRetryCount(0);
    FBlocks.emplace_back(action);
  }
  if (FBlocks.empty()) return;
  // The stop of the build waits in the block until the Finally has run.
  if (type == atFinallyAction) FState->SetBuildStopped(false, true);
  if (type == atTryAction || type == atCatchAction || type == atFinallyAction) {
    FBlocks.back().StartBlock(*action);
  }
}

/// None when the target ends. Where a try block takes over, the target goes on.
Ref<IKWAction> TTargetRunner::ChooseNextAction(TStep& step) {
  IKWAction& action = *step.Action;
  const bool isIncluded = step.Type == atIncludeProjectAction;
  const bool hasTargets =
      isIncluded || step.Type == atRunActionListAction || step.Type == atAsyncAction;
  // A target that was called before may have ended the build well, which still shows.
  const bool isNew = !step.WasStopped || !FState->GetBuildStoppedResult();
  const bool canStop = step.Type == atStopAction || (hasTargets && isNew);
  if (canStop && !step.Skip && FState->GetBuildStopped()) {
    if (isIncluded && action.GetIgnoreFailure()) {
      FState->SetBuildStopped(false, true);
      step.Result = false;
      return nullptr;
    }
    const bool result = FState->GetBuildStoppedResult();
    if (const auto next = Leave(TStop{result})) {
      step.Result = true;
      return next;
    }
    // A target that has ended the build well does not end the one that called it.
    if (!result || isIncluded || step.Type == atStopAction) return nullptr;
  }
  if (!step.Result) {
    if (action.GetIsErrorFatal()) return nullptr;
    const auto next = HandleFailure({action.GetErrorActionDescription(), action.GetErrors()});
    step.Result = bool(next);
    return next;
  }
  if (step.Type == atEndAction) return LeaveBlock(step);
  if (step.Type == atExitActionListAction && !step.Skip) return Leave(TExit{});
  if (step.Type == atExitLoop && step.ExecutedOK) return ExitLoop(action);
  const auto next = GetNextAction(step);
  return next || FBlocks.empty() ? next : LeaveBlock(step);
}

Ref<IKWAction> TTargetRunner::GetNextAction(const TStep& step) {
  IKWAction& action = *step.Action;
  // The walk must not enter the children of a loop that has ended.
  const bool hidesStatus = step.Skip && action.GetActionStatus() == bsCompleted;
  if (hidesStatus) action.SetActionStatus(bsSkipped);
  const auto next = action.GetNextAction(this, action);
  if (hidesStatus) action.SetActionStatus(bsCompleted);
  return next;
}

/// The innermost try block has ended, and what has waited in it goes on its way.
Ref<IKWAction> TTargetRunner::LeaveBlock(TStep& step) {
  TDeparture departure;
  if (!FBlocks.empty()) {
    departure = FBlocks.back().GetDeparture();
    FBlocks.pop_back();
  }
  if (const auto failure = std::get_if<TFailure>(&departure)) {
    const auto next = HandleFailure(*failure);
    step.Result = bool(next);
    return next;
  }
  if (const auto stop = std::get_if<TStop>(&departure)) {
    FState->SetBuildStopped(true, stop->Result);
    const auto next = Leave(departure);
    step.Result = next || stop->Result;
    return next;
  }
  return std::holds_alternative<TExit>(departure) ? Leave(departure) : GetNextAction(step);
}

Ref<IKWAction> TTargetRunner::HandleFailure(const TFailure& failure) {
  if (FBlocks.empty()) return nullptr;
  const auto tryAction = FBlocks.back().GetTryAction();
  // Any of them may have failed in the middle of a loop.
  for (const auto& member : FBlocks.back().GetMembers()) member->ResetChildrenAtRuntime(false);
  if (tryAction->GetRetryCount() >= tryAction->GetMaxRetryAttempts()) return Leave(failure);
  tryAction->SetRetryCount(tryAction->GetRetryCount() + 1);
  return tryAction;
}

Ref<IKWAction> TTargetRunner::ExitLoop(IKWAction& action) {
  const auto exitLoop = FindInterface<IKWExitLoopAction>(&action);
  const auto loop = exitLoop ? exitLoop->GetLoopAction() : nullptr;
  if (!loop) throw Exception(u"HandleExitLoopFromTryBlock called on non Exit Loop Action");
  return Leave(TExit{loop, action.GetNextAction(this, action)});
}

/// Out of all try blocks around, the innermost first. Each that has a Finally or End runs it before
/// the way out goes on.
Ref<IKWAction> TTargetRunner::Leave(const TDeparture& departure) {
  const auto exit = std::get_if<TExit>(&departure);
  const auto isOutside = [&](const TKWExceptionFrame& block) {
    return exit && exit->Loop && !block.GetTryAction()->IsUnder(*exit->Loop);
  };
  while (!FBlocks.empty() && !isOutside(FBlocks.back())) {
    if (const auto next = FBlocks.back().Handle(departure)) return next;
    FBlocks.pop_back();
  }
  if (!exit) return nullptr;
  if (exit->Loop) exit->Loop->ResetChildrenAtRuntime(true);
  return exit->Next;
}

}  // namespace Lumra
