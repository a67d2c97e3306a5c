#include <gtest/gtest.h>

#include <thread>

#include "Lumra/Core/Targets/Target.h"
#include "Tests/Core/Project/TestProjects.h"
#include "Tests/Errors.h"

namespace Lumra {
namespace {

/// "a(b c) d"
String Describe(const IKWAction& parent) {
  String text;
  for (int i = 0; i < parent.GetChildActionCount(); ++i) {
    const auto child = parent.GetChildAction(i);
    text += (i > 0 ? u" " : u"") + child->GetDescription();
    if (child->GetHasChildActions()) text += u"(" + Describe(*child) + u")";
  }
  return text;
}

/// Holds a(b c) d, each with its name as id.
constexpr StringView Actions =
    uR"(
rootaction
begin
action.test
begin
description = a
id = a
action.test
begin
description = b
id = b
end
action.test
begin
description = c
id = c
end
end
action.test
begin
description = d
id = d
end
end
)";

class TPackageAction : public TTestAction, public virtual IKWCustomUserAction {
 public:
  void ReloadFromActionDef() override { SetDescription(u"new"); }
};

class Target : public testing::Test {
 protected:
  Target() { RegisterProjects(); }
  /// As the second of a project.
  Ref<ITarget> LoadTarget(StringView members) {
    FProject = LoadProject(u"project\nbegin\ntarget\nbegin\n" + String(members) + u"\nend\nend");
    return FProject->GetActionLists()->GetListByIndex(1);
  }

 private:
  Ref<IKWProject> FProject;
};

TEST_F(Target, ReadsWhatOlderFilesHold) {
  const auto target = LoadTarget(
      uR"(name = Old
uniqueid = {T}
target.arg
begin
name = Level
end
tkwaction
begin
action.test
begin
description = a
end
action.test
begin
description = b
end
end)");
  EXPECT_EQ(target->GetTargetID(), u"{T}");
  EXPECT_EQ(Describe(*target->GetRootAction()), u"a b");
  EXPECT_EQ(target->GetRootAction()->GetChildAction(0)->GetParent(), target->GetRootAction());
  EXPECT_TRUE(target->GetParameters()->GetParamByName(u"level"));
}

TEST_F(Target, FindsAndCountsItsActions) {
  const auto target = LoadTarget(Actions);
  EXPECT_EQ(target->GetActionCount(), 4);
  EXPECT_EQ(target->FindActionByID(u"c")->GetDescription(), u"c");
  EXPECT_FALSE(target->FindActionByID(u"C"));
  EXPECT_EQ(target->FindActionByDescription(u"d")->GetObjectID(), u"d");
  const auto action = target->FindActionByID(u"b");
  action->ResetID();
  EXPECT_EQ(target->FindActionByOriginalID(u"b"), action);
  EXPECT_EQ(target->FindActionByID(target->GetRootAction()->GetObjectID().ToText()),
            target->GetRootAction());

  New<TPackageAction>()->SetParent(action);
  target->ReloadAllCustomActionsFromPackageDefs();
  EXPECT_EQ(Describe(*target->GetRootAction()), u"a(b(new) c) d");

  EXPECT_TRUE(target->HasActions());
  target->FindActionByID(u"a")->SetEnabled(false);
  target->FindActionByID(u"d")->SetEnabled(false);
  EXPECT_FALSE(target->HasActions());
  target->Clear();
  EXPECT_EQ(target->GetActionCount(), 0);
}

TEST_F(Target, IsCopiedForARunBesideItself) {
  const auto target = LoadTarget(u"name = Build\ntargetid = {B}" + String(Actions));
  const auto caller = New<TVariableNamespace>();
  target->GetParameters()->AddNewParameter(u"Level")->SetAsString(u"1");
  target->GetDependencies()->Add(u"{A}", nullptr, true, false);
  target->FindActionByID(u"a")->SetActionStatus(TKWActionStatus::bsCompleted);

  const auto copy = target->Clone(nullptr, caller);
  EXPECT_EQ(copy->GetTargetID(), u"{B}");
  EXPECT_EQ(copy->GetListName(), u"Build");
  EXPECT_NE(copy->GetObjectID(), target->GetObjectID());
  EXPECT_EQ(Describe(*copy->GetRootAction()), u"a(b c) d");
  EXPECT_FALSE(copy->FindActionByID(u"a"));
  const auto action = copy->FindActionByOriginalID(u"a");
  EXPECT_EQ(action->GetActionStatus(), TKWActionStatus::bsReady);
  EXPECT_EQ(action->GetRootObject(), target->GetRootObject());
  EXPECT_EQ(action->GetVariableNameSpace(), copy->GetParameters());

  const auto parameters = copy->GetParameters();
  EXPECT_EQ(parameters->GetName(), u"ClonedTargetParameters");
  EXPECT_EQ(parameters->GetParentNamespace(), caller);
  parameters->SetVariableValue(u"Level", u"2");
  EXPECT_EQ(target->GetParameters()->GetVariableValue(u"Level").AsText(), u"1");
  copy->GetDependencies()->GetItem(0)->SetTargetID(u"{C}");
  EXPECT_EQ(target->GetDependencies()->IndexOf(u"{a}"), 0);

  EXPECT_EQ(MessageOf([&] { New<TTarget>()->Clone(nullptr, caller); }),
            u"Exception: Target [] belongs to no project");
}

TEST_F(Target, IsCopiedByThreadsAtOnce) {
  const auto target = LoadTarget(Actions);
  const auto copy = [&] {
    for (int i = 0; i < 20; ++i) {
      EXPECT_EQ(target->Clone(nullptr, nullptr)->GetActionCount(), 4);
      target->IncRunInstance();
    }
  };
  std::thread threads[] = {std::thread(copy), std::thread(copy)};
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(target->GetRunInstance(), 40);
}

TEST_F(Target, StandsForABranchOfAGroup) {
  const auto group = New<TVariableNamespace>();
  const auto target = TTarget::CreatePseudoTarget(u"{B}", group);
  EXPECT_TRUE(target->GetIsPseudoActionList());
  EXPECT_EQ(target->GetTargetID(), u"{B}");
  EXPECT_EQ(target->GetRootAction()->GetRunCount(), 1);
  EXPECT_EQ(target->GetParameters()->GetName(), u"PseudoTargetParameters");
  EXPECT_EQ(target->GetParameters()->GetParentNamespace(), group);
}

TEST_F(Target, ForgetsItsRunsUnlessItIsIncluded) {
  const auto target = New<TTarget>();
  EXPECT_EQ(target->GetTargetID(), target->GetObjectID());
  target->IncRunInstance();
  target->SetIsIncluded(true);
  target->Reset();
  EXPECT_EQ(target->GetRunInstance(), 1);
  target->SetIsIncluded(false);
  target->Reset();
  EXPECT_EQ(target->GetRunInstance(), 0);
}

}  // namespace
}  // namespace Lumra
