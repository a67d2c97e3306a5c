#pragma once

#include "Tests/Core/Actions/FakeContext.h"
#include "Tests/Core/Project/TestProjects.h"
#include "Tests/Core/Stepping/Host.h"

namespace Lumra {

/// Runs actions that are written as in files, with "; " in place of line breaks.
class TActionRuns : public TRunHost {
 protected:
  TActionRuns() { RegisterProjects(); }

  /// Those of the Default target, and whatever follows that.
  void Load(StringView actions, StringView others = u"") {
    String text =
        u"project; begin; target; begin; name = Default; targetid = T1; rootaction; "
        u"begin; " +
        String(actions) + u"; end; end; " + String(others) + u"end";
    for (size_t at = 0; (at = text.find(u"; ", at)) != String::npos;) text.replace(at, 2, u"\n");
    SetProject(LoadProject(text));
    for (const auto& [name, type, value] : Defined) {
      Project->GetVariables()->AddVariable({.Name = name, .Type = type, .DefaultValue = value});
    }
  }
  std::vector<String> LogOf(StringView actions, StringView others = u"") {
    Load(actions, others);
    return Run();
  }
  /// "0", or "1.0" for the first child of the second.
  Ref<IKWAction> At(StringView path) const {
    Ref<IKWAction> action = Default->GetRootAction();
    for (const char16_t c : path) {
      if (IsDigit(c)) action = action->GetChildAction(c - u'0');
    }
    return action;
  }
  String GetValue(StringView variable) const {
    return Project->GetVariables()->GetVariableValue(variable).AsText();
  }
  bool GetBuildStopped() const { return Find<TCoreBuildEndMessage>(LastRecords)->BuildStopped; }
  /// An action alone, whose whole report is then in the log of the context.
  bool RunAlone(IKWAction& action) {
    Context = New<TFakeContext>();
    action.StartAction(Context);
    const bool result = action.DoExecute();
    action.EndAction(result);
    return result;
  }

  struct TDefined {
    String Name;
    TVariableType Type;
    String Value = {};
  };
  std::vector<TDefined> Defined;
  Ref<TFakeContext> Context;
};

}  // namespace Lumra
