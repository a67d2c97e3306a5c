#include "Base/Format.h"
#include "Tests/Core/Actions/Custom/UserActions.h"

namespace Lumra {
namespace {

using testing::ElementsAre;
using enum TKWActionStatus;

/// With the text of one script in the place of "%s".
constexpr StringView PackageText =
    uR"(<kwactionpackage name="Demo" kwversion="80">
<action name="Copy" category="Test" id="{A1}" serialize-as="demo.copy" type="Script"
  base="%s" language="JavaScript">
<properties>
  <property name="Source" type="string"><defaultvalue><![CDATA[a.txt]]></defaultvalue></property>
  <property name="Variable" type="string"><defaultvalue><![CDATA[Item]]></defaultvalue></property>
  <property name="FailIfNoIterations" type="boolean"/>
  <property name="N" type="integer"><defaultvalue><![CDATA[3]]></defaultvalue></property>
</properties>
<scripts>%s</scripts></action></kwactionpackage>)";

constexpr StringView Echo =
    uR"(action.raise
begin
exceptionmessage = "<%%Item%%>"
ignorefailure = true
end
)";

class ScriptBasedAction : public TUserActions {
 protected:
  struct TScript {
    StringView Name, Text;
  };

  static void Load(StringView base, const std::vector<TScript>& scripts) {
    String text;
    for (const auto& [name, code] : scripts) {
      text += Format(u"<script name=\"%s\"><scriptcode><![CDATA[%s]]></scriptcode></script>", name,
                     code);
    }
    LoadPackageText(Format(PackageText, base, text));
  }
  std::vector<String> RunCopy(StringView properties = {}, StringView children = {}) {
    return RunAction(
        Format(u"demo.copy\nbegin\nactiontypeid = \"{A1}\"\n%s\n%s\nend\n", properties, children));
  }
  TKWActionStatus GetStatus() const { return GetAction()->GetActionStatus(); }
};

TEST_F(ScriptBasedAction, DoesWhatItsDefinitionSays) {
  const struct {
    StringView Script;
    std::vector<String> Log;
    TKWActionStatus Status;
  } cases[] = {
      {u"return Context.Properties.GetAsString('Source') == 'b.txt';", {}, bsCompleted},
      {u"return Context.Properties.Source == 'a.txt';", {}, bsError},
      {u"Context.SendLogMessage(Context.ActionInfo.Source, stWarning);", {u"W b.txt"}, bsCompleted},
      {u"Context.SetVariable('V', Context.ExpandExpression('<%Item%>', true));\n"
       u"Context.SendLogMessage(Context.GetVariable('V'), stInformation);",
       {u"I <>"},
       bsCompleted},
      {u"return V == '';",
       {u"E Error Executing script : OnExecute", u"E ReferenceError\r\nCan't find variable: V",
        u"E Line: 1\r\nChar : 8"},
       bsError},
      {u" ", {u"E Action OnExecute Script is empty!"}, bsError}};
  for (const auto& [script, log, status] : cases) {
    Load(u"Standard Action", {{u"OnExecute", script}});
    EXPECT_EQ(RunCopy(u"as.source = b.txt"), log) << ToUtf8(script);
    EXPECT_EQ(GetStatus(), status) << ToUtf8(script);
  }
}

}  // namespace
}  // namespace Lumra
