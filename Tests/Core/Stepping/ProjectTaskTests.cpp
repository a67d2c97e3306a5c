#include "Tests/Core/ProjectFiles.h"

namespace Lumra {
namespace {

class ProjectTask : public TProjectFiles {};

TEST_F(ProjectTask, GoesOnWithWhatIsKeptWhereNobodyHasResetVariables) {
  const String count =
      u"action.variable.set; begin; variablename = N; newvalue = 1; modifier = smIncrement; "
      u"applytoexisting = true; end; ";
  const String script =
      u"action.group; begin; action.script; begin; name = BeforeAction; script >; beginscript; "
      u"N = N + 1; endscript; end; end; ";
  for (const String& actions : {count, script}) {
    Write(u"A.kwp8", {}, actions,
          u"variable; begin; name = N; variabletype = btInteger; defaultvalue = 5; "
          u"ispersistent = true; end; ");
    TFileWriter::SaveToFile(GetPath(u"A.kwpInf"),
                            u"<project><variables><N><![CDATA[10]]></N></variables></project>",
                            false, TEncoding::UTF8);
    const auto application = NewApplicationInstance(true);
    application->LoadProject(GetPath(u"A.kwp8"), TProjectLogMode::DontLoad);
    Runner->SetProject(application, application->GetProject());
    Run();
    EXPECT_TRUE(Runner->GetRunResult());
    EXPECT_EQ(application->GetProject()->GetVariables()->GetVariable(u"N")->GetAsString(), u"11");
  }
}

}  // namespace
}  // namespace Lumra
