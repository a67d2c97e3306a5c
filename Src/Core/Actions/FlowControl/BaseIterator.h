#pragma once

#include "Core/Actions/Action.h"

namespace Lumra {

/// Every loop, and actions of packages that may be one.
class IKWIteratorAction : public virtual IInterface {
 public:
  /// Ends it with the pass that is under way.
  virtual void ExitLoop() = 0;
  virtual bool IsLoopAction() const = 0;
};

/// An error of an iterator that needs no further words in the log.
struct EIteratorException : Exception {
  using Exception::Exception;
};

/// Runs its children once for each value of a sequence. The run comes back to it after every pass,
/// and it then takes the next value.
class TKWBaseIterator : public TKWAction,
                        public virtual IKWIteratorAction,
                        public virtual IKWActionNeedsRuntimeReset {
 public:
  static void Describe(TDescription<TKWBaseIterator, TKWAction>& info);
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TKWBaseIterator>(); }
  TKWActionType GetActionType() const override { return TKWActionType::atIteratorAction; }

  void ExitLoop() override { FExitLoop = true; }
  bool IsLoopAction() const override { return true; }
  void Reset() override;
  String GetStatusText() const override;
  void Inject(const Ref<IKWAction>& original) override;

 protected:
  bool Execute() override;
  void GetNextActionSource(TKWNextActionSourceState state, TKWNextAction& next) override;
  void AddActionScripts() override;
  void InitialiseScriptParams(IKWActionScript& script) override;

  /// Of the pass that begins.
  virtual Variant GetCurrentValue() = 0;
  /// Whether there is none for it. The number of iterations tells, if no descendant does.
  virtual bool IsPastEnd() const;
  /// False when there is no way to begin.
  virtual bool BeforeFirstIteration() { return true; }
  virtual void AfterEachIteration() {}
  virtual void AfterLastIteration() {}

  const TVariableName& GetKWVariable() const { return FKWVariable; }
  void SetVariableNotCompulsory(bool isNotCompulsory) { FVariableNotCompulsory = isNotCompulsory; }
  /// Need not be known.
  void SetIterationCount(int count) { FIterationCount = count; }

 private:
  /// What other threads see.
  struct TProgress {
    std::mutex Lock;
    int Iteration = 0;
    std::optional<int> Count;
    bool IsOver = true;
  };

  bool NoMoreIterations() const { return FExitLoop || IsPastEnd(); }
  bool Attempt(void (TKWBaseIterator::*step)(), const String& failure);
  void Initialise();
  void Advance();
  void TakeValue();
  void CallScript(StringView name, int value);
  void ShowProgress();
  int GetIterationCount() const { return FIterationCount.value_or(0); }
  int GetCurrentIteration() const { return FCurrentIteration; }

  TVariableName FKWVariable;
  bool FVariableNotCompulsory = false, FFailIfNoIterations = false;

  std::optional<int> FIterationCount;
  int FCurrentIteration = 0;  // from 1 on
  bool FInitialised = false, FExitLoop = false;
  bool FRestartPending = false;  // the next execution begins a new sequence
  String FError;                 // of a script between two executions, for the next one to report
  std::shared_ptr<TProgress> FProgress = std::make_shared<TProgress>();
  std::shared_ptr<TProgress> FOriginalProgress;  // of the action that this one is a copy of
};

}  // namespace Lumra
