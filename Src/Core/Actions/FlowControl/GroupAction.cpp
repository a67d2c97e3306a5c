#include "Core/Actions/FlowControl/GroupAction.h"

#include "Core/Actions/Service.h"
#include "Core/Variables/AntiRecursion.h"

namespace Lumra {

void TGroupAction::Describe(TDescription<TGroupAction, TKWAction>& info) {
  info.SerializeName = u"action.group";
  info.Answers = TActionFace{
      .Name = u"Action Group", .QuickHelpFilename = u"ActionGroup.html", .HelpTopicID = 508};
}

void TGroupAction::GetChildren(const TSerializeChildProc& proc) {
  FVariables->GetChildren(proc);
  TKWAction::GetChildren(proc);
}

void TGroupAction::AddChildObject(const Ref<ISerializable>& child) {
  FVariables->AddChildObject(child);
  TKWAction::AddChildObject(child);
}

void TGroupAction::UpdateNamespaceParent() {
  const auto parent = GetParent();
  FVariables->SetParentNamespace(parent ? parent->GetVariableNameSpace() : nullptr);
}

std::vector<String> TGroupAction::GetDefinedVariables() const {
  std::vector<String> names;
  for (const auto& variable : FVariables->Variables()) names.push_back(variable->GetName());
  return names;
}

void TGroupAction::ResetLocalVariablesEx(bool raiseExceptions) {
  if (!ActionHasVariables()) return;  // as most groups
  FVariables->ResetVariables(*New<TVariableAntiRecursion>(), raiseExceptions, true, {},
                             GetExpander());
}

void TGroupAction::DoInternalSearch(const TTest& test, const TReport& report) const {
  for (const auto& variable : FVariables->Variables()) {
    const String name = variable->GetName(), value = variable->GetDefaultValue();
    if (test(name)) report(u"Variable.Name", name);
    if (test(value)) report(u"Variable: " + name + u".DefaultValue", value);
  }
}

void TGroupAction::DoInternalReplace(StringView property, StringView oldText, const String& newText,
                                     bool ignoreCase) {
  if (!SameText(property, u"LocalVariable.DefaultValue")) return;
  for (const auto& variable : FVariables->Variables()) {
    const String value = variable->GetDefaultValue();
    if (ignoreCase ? SameText(value, oldText) : value == oldText) {
      variable->SetDefaultValue(newText);
    }
  }
}

}  // namespace Lumra
