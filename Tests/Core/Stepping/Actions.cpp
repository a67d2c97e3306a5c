#include "Tests/Core/Stepping/Actions.h"

#include "Core/IoC/IoC.h"

namespace Lumra {

bool TRunTarget::Execute() {
  const auto context = GetActionContext();
  const auto target = GetProject()->GetActionLists()->GetListByTargetID(FActionListID);
  LogInfo(u"Running Target : " + target->GetListName());
  const auto runner = TCoreIoC::Resolve<ITargetRunnerFactory>()->CreateDependencyRunner(
      {.Application = context->GetApplicationInstance(),
       .Project = context->GetProject(),
       .Stepper = context->GetStepper(),
       .Target = target,
       .Caller = this,
       .Variables = GetVariableNameSpace(),
       .ParamValues = ParamValues,
       .DependencyChain = context->GetIsAsync() ? nullptr : context->GetDependencyChain(),
       .RunningList = context->GetRunningList(),
       .CallDepth = context->GetCallDepth() + 1,
       .IsAsync = context->GetIsAsync(),
       .EnableBreakPoints = context->GetEnableBreakPoints()});
  const auto setRunner = [&](const Ref<IStepperTarget>& value) {
    const std::lock_guard lock(FRunnerLock);
    FRunner = value;
  };
  setRunner(runner);
  try {
    if (!IsStopSignalled()) context->GetStepper()->ProcessCommands(runner);
  } catch (const ETargetParameterException& error) {
    LogError(u"Error running Target : " + error.GetMessage());
  }
  setRunner(nullptr);
  const auto state = runner->GetStepState();
  FErrors = state->GetRunResult() ? String() : state->GetErrorMsgs();
  return state->GetBuildStopped() || state->GetRunResult();
}

void TRunTarget::StopSignalled() {
  TKWAction::StopSignalled();
  const std::lock_guard lock(FRunnerLock);
  if (FRunner) FRunner->InteruptWithStop();
}

bool TAsyncGroup::Execute() {
  const auto context = GetActionContext();
  const auto factory = TCoreIoC::Resolve<ITargetRunnerFactory>();
  TTargetCall call = {.Application = context->GetApplicationInstance(),
                      .Project = context->GetProject(),
                      .Stepper = context->GetStepper(),
                      .Variables = GetVariableNameSpace()};
  {
    const std::lock_guard lock(FBranchLock);
    for (int i = 0; i < GetChildActionCount(); ++i) {
      const auto child = GetChildAction(i);
      call.Target = factory->CreatePseudoTarget(context->GetCurrentActionList()->GetTargetID(),
                                                GetVariableNameSpace());
      child->InternalSetParent(call.Target->GetRootAction());
      call.Target->GetRootAction()->AddChildAction(child);
      FBranches.push_back(factory->CreateThread(call, {}));
    }
  }
  FIsStopped = false;
  bool result = true;
  for (const auto& branch : FBranches) branch->Start();
  for (const auto& branch : FBranches) {
    branch->WaitFor();
    const auto state = branch->GetStepState();
    result = result && state->GetRunResult();
    FIsStopped = FIsStopped || state->GetBuildStopped();
    if (!state->GetRunResult()) LogError(state->GetErrorMsgs());
  }
  const std::lock_guard lock(FBranchLock);
  FBranches.clear();
  for (int i = 0; i < GetChildActionCount(); ++i) GetChildAction(i)->InternalSetParent(this);
  return result;
}

void TAsyncGroup::StopSignalled() {
  TKWAction::StopSignalled();
  const std::lock_guard lock(FBranchLock);
  for (const auto& branch : FBranches) branch->StopSignalled();
}

void TAsyncGroup::TerminateAction() {
  TKWAction::TerminateAction();
  const std::lock_guard lock(FBranchLock);
  for (const auto& branch : FBranches) branch->TerminateAction();
}

}  // namespace Lumra
