#pragma once

#include "Lumra/Core/Scripting/ActiveScripting/BareNames.h"
#include "Lumra/Core/Scripting/ActiveScripting/ScriptHost.h"
#include "Lumra/Core/Scripting/ActiveScripting/ScriptText.h"
#include "Lumra/Core/Scripting/ScriptEngine.h"

namespace Lumra {

/// Runs a script of an action as a procedure, whose parameters are those of the script, in one of
/// the languages that share the interface IScriptLanguage.
class TKWActiveScriptEngine : public TKWScriptEngine {
 public:
  explicit TKWActiveScriptEngine(const TScriptEngineClass& engineClass);

  void SetAction(const Ref<IKWAction>& action) override;
  void AddItem(const String& name, const Ref<IDispatch>& object, bool isGlobal) override {
    FHost.AddItem(name, object, isGlobal);
  }

  bool Evaluate(StringView scriptName) override;
  bool EvaluateScript(StringView expression) override;
  bool ExecuteScript(StringView scriptName, Variant& result, StringView globalScript) override;
  bool ExecuteScript(const IKWUserScriptDef& script, Variant& result, StringView actionScript,
                     StringView packageScript) override;
  std::optional<TScriptSyntaxError> CheckScriptSyntax(StringView text) override;
  bool IsRunning() const override { return FHost.IsRunning(); }

  void EngineAllocated() override;
  void EngineReleased() override { FHost.Reset(); }

 protected:
  void InterruptRunningScript() override { FHost.InterruptScript(); }

 private:
  /// Procedures that the script can use.
  struct TCommonScript {
    StringView Title, Script;
  };

  /// Makes the parameters known to the next script.
  void Prepare(std::vector<TScriptParameter> parameters);
  void SetBreakPoints(const IKWActionScript& script);
  /// Calls a procedure that has the script as its body. When it fails, the log of the action tells
  /// which script, what error, and where.
  bool Run(const String& opening, const String& name, const String& script, bool isFunction,
           std::initializer_list<TCommonScript> common, Variant& result);
  void WarnOfUnknownNames() const;
  void WarnOfNamesake(const String& parameter, const String& script) const;
  bool Fail(const std::vector<String>& messages);

  const Ref<TBareNames> FNames = New<TBareNames>();
  TLumraActiveScriptingEngine FHost;
  bool FAddsVariables = true;  // to the names that scripts know
  bool FIsExplicit = false;    // scripts must declare their variables
};

const TScriptEngineClass& JavaScriptEngineClass();
const TScriptEngineClass& VBScriptEngineClass();

}  // namespace Lumra
