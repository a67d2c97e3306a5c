#include "Lumra/Base/Paths.h"
#include "Tests/Core/ProjectFiles.h"

namespace Lumra {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

/// Actions that work on the running build itself.
class RunningProject : public TProjectFiles {
 protected:
  std::vector<String> LogOf(StringView name) {
    Open(name, TProjectLogMode::Load);
    return Run();
  }
  /// As text to "o.txt".
  String Export(StringView settings = u"") {
    return u"action.log.export; begin; outputfile = " + GetPath(u"o.txt") +
           u"; exportformat = efText; " + String(settings) + u"end; ";
  }
  std::string ReadText(StringView name) {
    return ToUtf8(TFileReader::LoadFromFile(GetPath(name)).Text);
  }
};

TEST_F(RunningProject, ExportsItsLogSoFar) {
  Write(u"A.kwp8", {}, Say(u"one") + Export() + Say(u"two"));
  EXPECT_THAT(LogOf(u"A.kwp8"),
              ElementsAre(u"I Switch value: one", u"I Exporting log to file: " + GetPath(u"o.txt"),
                          u"S Success", u"I Switch value: two"));
  EXPECT_THAT(ReadText(u"o.txt"), HasSubstr("value: one"));
  EXPECT_THAT(ReadText(u"o.txt"), Not(HasSubstr("value: two")));

  Write(u"A.kwp8", {}, Export(u"exportformat = efHTML; templatefile = /none.xsl; "));
  EXPECT_EQ(LogOf(u"A.kwp8").back(), u"E Error Exporting Log : Stylesheet not found: /none.xsl");
  Write(u"A.kwp8", {}, Export(u"outputfile = /none/o.txt; "));
  EXPECT_EQ(LogOf(u"A.kwp8").back(),
            u"E Error Exporting Log : Error createing output file : Cannot create file "
            u"\"/none/o.txt\". No such file or directory");
}

TEST_F(RunningProject, GoesOnWithWhatIsKeptWhereNobodyHasResetVariables) {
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

TEST_F(RunningProject, ExportsAPartOfItsLog) {
  const String say =
      u"action.switch; begin; id = {00000000-0000-0000-0000-00000000000A}; "
      u"switchvalue = mine; end; ";
  const String call = u"action.target.execute; begin; actionlistid = T2; end; ";
  const String other = u"target; begin; name = Other; targetid = T2; rootaction; begin; " +
                       Say(u"other") + u"end; end; ";
  const struct {
    StringView Settings;
    bool HasMine, HasOther;
  } cases[] = {
      {u"exportfragment = expActionList; actionlistid = T2; ", false, true},
      {u"exportfragment = expActionList; actionlistid = T9; ", false, false},
      {u"exportfragment = expActionList; ", false, false},
      {u"exportfragment = expAction; fragmentactionid = {00000000-0000-0000-0000-00000000000A}; ",
       true, false},
      {u"exportfragment = expAction; ", false, false},
  };
  for (const auto& [settings, hasMine, hasOther] : cases) {
    Write(u"A.kwp8", {}, say + call + Export(settings), other);
    const auto log = LogOf(u"A.kwp8");
    EXPECT_EQ(log.back(), u"S Success");
    EXPECT_EQ(log.at(log.size() - 2).starts_with(u"W "), !hasMine && !hasOther);
    const std::string text = ReadText(u"o.txt");
    EXPECT_EQ(text.find("value: mine") != text.npos, hasMine) << ToUtf8(settings);
    EXPECT_EQ(text.find("value: other") != text.npos, hasOther) << ToUtf8(settings);
  }
}

TEST_F(RunningProject, ExportsWhatTheIncludingOneWants) {
  const struct {
    StringView Settings;
    bool HasParent, HasGrandparent;
  } cases[] = {{u"", false, false},
               {u"exportfromparenttarget = true; ", true, false},
               {u"exportfromroot = true; ", true, true}};
  for (const auto& [settings, hasParent, hasGrandparent] : cases) {
    Write(u"C.kwp8", {}, Say(u"own") + Export(settings));
    Write(u"B.kwp8", {}, Say(u"parent") + Include(u"C.kwp8"));
    Write(u"A.kwp8", {}, Say(u"grandparent") + Include(u"B.kwp8"));
    LogOf(u"A.kwp8");
    const std::string text = ReadText(u"o.txt");
    EXPECT_NE(text.find(": own"), text.npos) << ToUtf8(settings);
    EXPECT_EQ(text.find(": parent") != text.npos, hasParent) << ToUtf8(settings);
    EXPECT_EQ(text.find(": grandparent") != text.npos, hasGrandparent) << ToUtf8(settings);
  }
}

TEST_F(RunningProject, SavesItselfOrACopy) {
  const auto saveAs = [&](StringView name) {
    return u"action.saveproject; begin; saveas = true; targetpath = " + GetPath(name) + u"; end; ";
  };
  Write(u"A.kwp8", {u"V"}, saveAs(u"copy.kwz8") + saveAs(u"copy.KWP8"));
  EXPECT_THAT(LogOf(u"A.kwp8"),
              ElementsAre(u"S Saved project file to " + GetPath(u"copy.kwz8"),
                          u"E Error : The project file extension must be either .kwp8 or .kwz8"));
  Open(u"copy.kwz8");
  EXPECT_TRUE(Instance->GetProject()->GetVariables()->IsVariableDefined(u"V"));

  Write(u"A.kwp8", {}, saveAs(u"none/copy.kwp8"));
  EXPECT_EQ(LogOf(u"A.kwp8").at(0),
            u"E An error occured saving the project file to " + GetPath(u"none/copy.kwp8") + u":");
}

TEST_F(RunningProject, DoesNotOverwriteWhatSomebodyHasChangedMeanwhile) {
  const String save = u"action.saveproject; begin; end; ";
  const String saved = u"S Saved project file to " + GetPath(u"A.kwp8");
  Write(u"A.kwp8", {}, save + save);
  EXPECT_THAT(LogOf(u"A.kwp8"), ElementsAre(saved, saved));

  ReplaceFile(GetPath(u"A.kwp8"), "edited");
  EXPECT_THAT(Run(), ElementsAre(u"E Somebody has changed " + GetPath(u"A.kwp8") +
                                 u" since this run has read it. It stays as it is."));
  EXPECT_EQ(ReadText(u"A.kwp8"), "edited");
}

TEST_F(RunningProject, SavesNoSecretThatItHasPutIntoTheProject) {
  const auto define = [](StringView value) {
    return u"action.variable.define; begin; kwvariable = New; defaultvalue = " + String(value) +
           u"; expandexpressionbeforesetting = true; end; ";
  };
  const StringView password =
      u"variable; begin; name = P; variabletype = btPassword; defaultvalue = savedpw42; end; ";
  const String save = u"action.saveproject; begin; end; ";
  Write(u"A.kwp8", {}, define(u"%P%") + save, password);
  EXPECT_THAT(LogOf(u"A.kwp8"),
              Contains(u"E Not saved, since the file would show a secret that this run has put "
                       u"there:\r\ndefaultvalue = *****"));
  EXPECT_THAT(ReadText(u"A.kwp8"), Not(HasSubstr("projectid")));
  // Its author has it there in the clear.
  Write(u"A.kwp8", {}, define(u"savedpw42") + save, password);
  EXPECT_THAT(LogOf(u"A.kwp8"), Contains(u"S Saved project file to " + GetPath(u"A.kwp8")));
  // Without a file nothing is there.
  Write(u"A.kwp8", {},
        define(u"%P%") + u"action.saveproject; begin; saveas = true; targetpath = " +
            GetPath(u"copy.kwp8") + u"; end; ",
        password);
  Open(u"A.kwp8");
  std::filesystem::remove(ToSystem(GetPath(u"A.kwp8")));
  Run();
  EXPECT_FALSE(FileExists(GetPath(u"copy.kwp8")));
}

TEST_F(RunningProject, SavesItsOwnVariablesAndNotThoseOfTheIncludingOne) {
  Write(u"B.kwp8", {u"Both", u"OfB"}, u"action.saveproject; begin; end; ");
  Write(u"A.kwp8", {u"Both", u"OfA"}, Include(u"B.kwp8"));
  EXPECT_THAT(LogOf(u"A.kwp8"), Contains(u"S Saved project file to " + GetPath(u"B.kwp8")));
  const std::string text = ReadText(u"B.kwp8");
  EXPECT_THAT(text, HasSubstr("name = Both"));
  EXPECT_THAT(text, HasSubstr("name = OfB"));
  EXPECT_THAT(text, Not(HasSubstr("name = OfA")));
}

}  // namespace
}  // namespace Lumra
