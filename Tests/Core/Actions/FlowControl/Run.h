#pragma once

#include <gmock/gmock.h>

#include "Core/Actions/ActionScript.h"
#include "Core/Actions/FlowControl/FlowControl.h"
#include "Core/Actions/Root.h"
#include "Core/Serialization/Registry.h"
#include "Core/TextFormat/Reader.h"
#include "Core/VariableSense/ExpressionExpander.h"
#include "Core/Variables/Namespace.h"
#include "Core/Variables/Variable.h"
#include "Tests/Core/Actions/FakeContext.h"
#include "Tests/Core/Interfaces/Fakes.h"

namespace Lumra {

/// Holds one tree of actions, and variables.
class TActionsProject : public TFakeProjectOn<TSerializableObject> {
 public:
  static void Describe(TDescription<TActionsProject, TSerializableObject>& info) {
    info.SerializeName = u"project";
  }
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TActionsProject>(); }
  TActionsProject() { Variables = New<TVariableNamespace>(); }

  void GetChildren(const TSerializeChildProc& proc) override { proc(Root); }
  void AddChildObject(const Ref<ISerializable>& child) override {
    if (const auto root = Supports<IRootAction>(child)) Root = root;
  }

  Ref<IRootAction> Root;
};

/// Runs actions that are written as in files, "; " in place of line breaks. The walk through them
/// knows neither conditions nor try blocks.
class FlowControlActions : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    static const bool isDone =
        (Serialization::RegisterTypes(), Actions::RegisterTypes(), FlowControl::RegisterTypes(),
         TSerializationRegistry::RegisterClasses<TActionsProject, TBuildScript, TVariable>(),
         VariableSense::RegisterTypes(), true);
    static_cast<void>(isDone);
  }

  void Load(StringView actions) {
    Context = New<TFakeContext>();
    String text = u"project; begin; rootaction; begin; " + String(actions) + u"; end; end";
    for (size_t at = 0; (at = text.find(u"; ", at)) != String::npos;)
      text.replace(at, 2, LineBreak);
    TMemoryStream stream(TEncoding::UTF16LE.Encode(u"\xFEFF" + text));
    Project = Supports<TActionsProject>(TDSLProjectReader::LoadFromStream(stream));
    for (const auto& [name, type, value] : Defined) {
      Project->Variables->AddVariable({.Name = name, .Type = type, .DefaultValue = value});
      Project->Variables->SetVariableValue(name, value);
    }
  }
  /// Whether the target would end well.
  bool Walk() {
    auto action = Project->Root->GetFirstExcutableChildAction();
    while (action) {
      if (BeforeStep) BeforeStep(*action);
      action->ResetLocalVariables();
      action->StartAction(Context);
      const bool result = action->DoExecute() || action->GetIgnoreFailure();
      action->EndAction(result);
      if (!result) return false;
      action = action->GetNextAction(Context, *action);
    }
    return true;
  }
  std::vector<String> LogOf(StringView actions) {
    Load(actions);
    Succeeded = Walk();
    return Context->GetLog();
  }
  /// "0", or "1.0" for the first child of the second.
  Ref<IKWAction> At(StringView path) const {
    Ref<IKWAction> action = Project->Root;
    for (const char16_t c : path) {
      if (IsDigit(c)) action = action->GetChildAction(c - u'0');
    }
    return action;
  }

  struct TDefined {
    String Name;
    TVariableType Type;
    String Value;
  };
  std::vector<TDefined> Defined;
  std::function<void(IKWAction& action)> BeforeStep;
  Ref<TActionsProject> Project;
  Ref<TFakeContext> Context;
  bool Succeeded = false;
};

}  // namespace Lumra
