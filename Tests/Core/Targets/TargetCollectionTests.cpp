#include <gtest/gtest.h>

#include "Lumra/Core/Actions/Action.h"
#include "Lumra/Core/Targets/Target.h"
#include "Tests/Core/Project/TestProjects.h"
#include "Tests/Errors.h"

namespace Lumra {
namespace {

/// "default!, Build": the mark stands behind main targets.
String NamesOf(const ITargetCollection& targets) {
  String names;
  for (const auto& target : targets.ToList()) {
    names +=
        (names.empty() ? u"" : u", ") + target->GetListName() + (target->GetIsMain() ? u"!" : u"");
  }
  return names;
}

class TargetCollection : public testing::Test {
 protected:
  TargetCollection() {
    RegisterProjects();
    Project = New<TKWProject>();
    Targets = Project->GetActionLists();
  }

  Ref<TKWProject> Project;
  Ref<ITargetCollection> Targets;
};

TEST_F(TargetCollection, PutsTheDefaultTargetOfAFileFirst) {
  const auto load = [](StringView names) {
    String text = u"project\nbegin\n";
    for (const char16_t name : names) {
      const StringView full = name == u'd' ? u"default" : name == u'D' ? u"Default" : u"Build";
      text += u"target\nbegin\nname = " + String(full) + u"\nend\n";
    }
    return NamesOf(*LoadProject(text + u"end")->GetActionLists());
  };
  EXPECT_EQ(load(u""), u"Default!");
  EXPECT_EQ(load(u"B"), u"Default!, Build");
  EXPECT_EQ(load(u"Bd"), u"default!, Build");
  EXPECT_EQ(load(u"DBd"), u"default!, Build");  // the later one stays

  New<TKWAction>()->SetParent(Targets->GetStartActionList()->GetRootAction());
  const auto second = New<TTarget>();
  second->SetListName(u"default");
  Targets->AddChildObject(second);
  EXPECT_EQ(NamesOf(*Targets), u"default!, Copy_of_Default");
  EXPECT_EQ(Targets->GetStartActionList(), second);
}

TEST_F(TargetCollection, AddsInsertsMovesAndRemoves) {
  const auto build = Targets->AddNewActionList(u"Build");
  EXPECT_EQ(MessageOf([&] { Targets->AddNewActionList(u"BUILD"); }),
            u"Exception: Target : [BUILD] already exists");
  const auto tests = New<TTarget>();
  tests->SetListName(u"Tests");
  Targets->Insert(tests, 0);
  const auto last = New<TTarget>();
  last->SetListName(u"Last");
  Targets->Insert(last, 99);
  EXPECT_EQ(NamesOf(*Targets), u"Tests, Default!, Build, Last");
  const String id = last->GetTargetID();
  Targets->Insert(last, 3);  // it stays the same one
  EXPECT_EQ(NamesOf(*Targets), u"Tests, Default!, Build, Last");
  EXPECT_EQ(last->GetTargetID(), id);
  const TPropertyInfo& name = *ClassInfoOf<TTarget>().Properties.Find(u"Name");
  EXPECT_EQ(MessageOf([&] { SetPropAsString(*last, name, u"build"); }),
            u"Exception: Target : [build] already exists");
  Targets->Swap(0, 1);
  Targets->RemoveActionList(*build);
  Targets->RemoveActionList(*build);
  EXPECT_EQ(NamesOf(*Targets), u"Default!, Tests, Last");
  EXPECT_EQ(MessageOf([&] { Targets->GetListByIndex(3); }),
            u"EListError: List index out of bounds (3)");
  // Those that are there belong to the project.
  for (const auto& target : {build, Ref<ITarget>(tests), Ref<ITarget>(last)}) {
    const bool isThere = target != build;
    EXPECT_EQ(target->GetRootObject() == Project, isThere);
    EXPECT_EQ(target->GetRootAction()->GetRootObject() == Project, isThere);
    EXPECT_EQ(target->GetParameters()->GetParentNamespace() == Project->GetVariables(), isThere);
  }

  Targets->Reset();
  EXPECT_EQ(NamesOf(*Targets), u"Default!");
  EXPECT_EQ(Targets->GetStartActionList()->GetActionCount(), 0);
}

TEST_F(TargetCollection, FindsTargetsByTheIdsThatItKnows) {
  const auto target = Targets->AddNewActionList(u"Build");
  const String id = target->GetTargetID();
  EXPECT_EQ(Targets->GetListByTargetID(LowerCase(id)), target);
  target->SetTargetID(u"{B}");
  EXPECT_FALSE(Targets->GetListByTargetID(id));
  EXPECT_FALSE(Targets->GetListByTargetID(u"{b}"));
  Targets->FixUpIds();
  EXPECT_EQ(Targets->GetListByTargetID(u"{b}"), target);
}

TEST_F(TargetCollection, WritesTheTargetThatAnotherStandsInFor) {
  const auto target = Targets->GetStartActionList();
  const auto standIn = target->Clone(nullptr, Project->GetVariables());
  standIn->SetListName(u"Selected");
  const String saved = SaveProject(*Project);
  Targets->PushTarget(standIn);
  EXPECT_EQ(Targets->GetListByTargetID(target->GetTargetID().ToText()), standIn);
  EXPECT_EQ(SaveProject(*Project), saved);
  Targets->PopTarget(*standIn);
  EXPECT_EQ(Targets->GetStartActionList(), target);
  EXPECT_NE(MessageOf([&] { Targets->PopTarget(*standIn); }), u"");
  EXPECT_NE(MessageOf([&] { Targets->PushTarget(New<TTarget>()); }), u"");
}

TEST_F(TargetCollection, TakesNothingButTargets) {
  EXPECT_EQ(MessageOf([&] { Targets->AddChildObject(New<TVariable>()); }),
            u"Exception: Attempting to add TVariable to ActionListCollection");
}

}  // namespace
}  // namespace Lumra
