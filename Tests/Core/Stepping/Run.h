#pragma once

#include <gmock/gmock.h>

#include "Core/Project/Project.h"
#include "Core/Scripting/Scripting.h"
#include "Core/Stepping/ProjectRunner.h"
#include "Core/VariableSense/ExpressionExpander.h"
#include "Tests/Core/Project/Shared.h"
#include "Tests/Core/Stepping/Actions.h"
#include "Tests/Core/Stepping/FakeApplication.h"
#include "Tests/Core/Utils/OwnFolders.h"

namespace Lumra {

/// Keeps all records of a channel.
class TRecords : public TWeakReferencedObject, public virtual IMessageDispatcher {
 public:
  Ref<IMessageChannel> GetChannel() const override { return nullptr; }
  void SetChannel(const Ref<IMessageChannel>&) override {}
  TMessageTarget GetTarget() const override { return {}; }
  void SetTarget(const TMessageTarget&) override {}
  bool GetEnabled() const override { return true; }
  void SetEnabled(bool) override {}
  void PostMessage(const TPostedMessage& message) override {
    const std::lock_guard lock(FLock);
    FAll.push_back(message);
  }

  std::vector<TPostedMessage> Take() {
    const std::lock_guard lock(FLock);
    return std::exchange(FAll, {});
  }

 private:
  std::mutex FLock;
  std::vector<TPostedMessage> FAll;
};

template <class T> const T* Find(const std::vector<TPostedMessage>& records) {
  for (const auto& record : records) {
    if (record->MsgID == T::Id) return static_cast<const T*>(record.get());
  }
  return nullptr;
}

/// The log as people read it: "I Running Target : Main".
inline std::vector<String> TextsOf(const std::vector<TPostedMessage>& records) {
  std::vector<String> texts;
  for (const auto& record : records) {
    if (record->MsgID != TCoreActionStatusMessage::Id) continue;
    const auto& status = static_cast<const TCoreActionStatusMessage&>(*record);
    texts.push_back(ValueNames<TStatusTag>()[int(status.Status)].substr(0, 1) + u" " +
                    status.MessageText);
  }
  return texts;
}

/// A host with a project in memory.
class TRunTest : public TOwnFolders {
 protected:
  TRunTest() {
    static const bool isDone = [] {
      RegisterProjects();
      VariableSense::RegisterTypes();
      Scripting::RegisterTypes();
      TSerializationRegistry::RegisterClasses<TDelay, TRunTarget, TStopRun>();
      return true;
    }();
    static_cast<void>(isDone);
    Project = LoadProject(u"project\nbegin\nend\n");
    Default = Project->GetActionLists()->GetStartActionList();
    Application = New<TFakeApplication>(Project);
    Application->Actions->Subscribe(Records);
    Runner.emplace();
    Runner->OnCompleted = [this](TProjectRunner&) { ++Completions; };
    Runner->Init(New<TStepper>());
    Runner->SetProject(Application, Project);
  }

  /// With its name as id.
  Ref<ITarget> AddTarget(const String& name) {
    const auto target = Project->GetActionLists()->AddNewActionList(name);
    target->SetTargetID(name);
    Project->GetActionLists()->FixUpIds();
    return target;
  }

  /// Puts an action behind the other children of its parent.
  template <class T, class... A> Ref<T> Add(const Ref<IKWAction>& parent, const A&... arguments) {
    const auto action = New<T>(arguments...);
    action->SetRootObject(Supports<ISerializable>(Project));
    action->SetParent(parent);
    return action;
  }
  template <class T, class... A> Ref<T> Add(const Ref<ITarget>& target, const A&... arguments) {
    return Add<T>(target->GetRootAction(), arguments...);
  }

  /// Lets the host pump until something has happened.
  template <class F> void PumpUntil(const F& hasHappened) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
    while (!hasHappened()) {
      ASSERT_LT(std::chrono::steady_clock::now(), end);
      Runner->Pump();
      TEvent().Wait(1);
    }
  }
  void PumpUntilCompleted() {
    const int before = Completions;
    PumpUntil([&] { return Completions > before; });
  }

  /// Runs the project and gives its log.
  std::vector<String> Run() {
    Records->Take();
    Runner->Run();
    PumpUntilCompleted();
    LastRecords = Records->Take();
    return TextsOf(LastRecords);
  }

  Ref<IKWProject> Project;
  Ref<ITarget> Default;
  Ref<TFakeApplication> Application;
  const Ref<TRecords> Records = New<TRecords>();
  std::vector<TPostedMessage> LastRecords;
  int Completions = 0;
  std::optional<TProjectRunner> Runner;
};

}  // namespace Lumra
