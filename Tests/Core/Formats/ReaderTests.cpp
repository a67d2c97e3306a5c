#include <gtest/gtest.h>

#include <filesystem>

#include "Core/Utils/Strings.h"
#include "Tests/Core/Project/Shared.h"
#include "Tests/Errors.h"

namespace Lumra {
namespace {

TEST(ProjectReader, KnowsTheFormatByTheExtension) {
  using enum TProjectFileVersion;
  using enum TProjectFileType;
  static constexpr std::tuple<StringView, TProjectFileVersion, TProjectFileType, bool> Cases[] = {
      {u".kwp8", kw8, dsl, false},         {u".kwz8", kw8, dsl, true},
      {u".kwx8", kw8, xml, false},         {u".kwp", kw1, lmxml, false},
      {u".kwz", kw1, lmxml, true},         {u".kwp2", kw2, lmxml, false},
      {u".kwz5", kw5, lmxml, true},        {u".xyz5", kw5, lmxml, true},
      {u".kwp7", kw7, lmxml, false},       {u".kwp1", pfInvalid, lmxml, false},
      {u".kwp9", pfInvalid, lmxml, false}, {u".kw", pfInvalid, lmxml, false},
      {u"", pfInvalid, lmxml, false}};
  for (const auto& [extension, version, type, isZipped] : Cases) {
    const TProjectFileFormat format = GetProjectVersion(extension);
    EXPECT_TRUE(format.Version == version && format.Type == type && format.IsZipped == isZipped)
        << ToUtf8(extension);
  }
}

class ProjectFile : public testing::Test {
 protected:
  ProjectFile() { RegisterProjects(); }
  ~ProjectFile() override { std::filesystem::remove_all(FFolder); }
  String PathOf(StringView name) const { return FromUtf8(FFolder) + u"/" + String(name); }

 private:
  std::string FFolder = [] {
    char name[] = "/tmp/ProjectXXXXXX";
    return std::string(mkdtemp(name));
  }();
};

TEST_F(ProjectFile, IsReadAsItWasWritten) {
  const auto project = New<TKWProject>();
  for (const StringView name : {u"Build.KWP8", u"a.kwp7", u"b"}) {
    project->SetName(String(name));
    TProjectWriterFactory::CreateWriter(name)->WriteToFile(*project, PathOf(name),
                                                           GetDefaultFileEncoding());
    const auto reader = TProjectReaderFactory::CreateReader(u"Build.KWP8");
    EXPECT_FALSE(reader->GetIsModified());
    EXPECT_EQ(SaveProject(*reader->LoadFromFile(PathOf(name))), SaveProject(*project));
  }
}

TEST_F(ProjectFile, OfAnotherKindIsRefused) {
  for (const StringView name : {u"b.txt", u"b.kw", u"b.kwp9", u"b", u"b.kwx8", u"b.kwp5"}) {
    EXPECT_EQ(MessageOf([&] { TProjectReaderFactory::CreateReader(name); }),
              u"Exception: Invalid project file format");
  }
  EXPECT_NE(MessageOf([&] { TProjectWriterFactory::CreateWriter(u"b.KWX8"); }), u"");
}

/// Whatever a damaged file holds, it is refused with a message or becomes a project like others.
TEST(BrokenProject, IsRefusedOrLoadsAsFarAsItGoes) {
  const String whole = Lines(
      uR"(project
begin
name = Demo
target
begin
name = Default
target.args
begin
target.arg
begin
name = Level
end
end
rootaction
begin
action.test
begin
id = {A}
action.test
begin
end
end
end
target.dependencies
begin
target.dependency
begin
target.argvalue
begin
end
end
end
end
variable
begin
name = Answer
end
project.globalscript
begin
script >
beginscript
  x
endscript
end
end)");
  const auto lines = SplitStr(whole);
  int loaded = 0;
  const auto expectSound = [&](const std::vector<StringView>& broken) {
    String text;
    for (const StringView line : broken) text.append(line).append(LineBreak);
    Ref<IKWProject> project;
    if (!MessageOf([&] { project = LoadProject(text); }).empty()) return;
    ++loaded;
    project->ValidateProjectIDs();
    project->ResetBuildStatus();
    // A project that has lost its first target gets one when it is loaded.
    const String saved = SaveProject(*LoadProject(SaveProject(*project)));
    EXPECT_EQ(SaveProject(*LoadProject(saved)), saved) << ToUtf8(text);
  };
  for (size_t i = 0; i < lines.size(); ++i) {
    auto without = lines;
    without.erase(without.begin() + i);
    expectSound(without);
    expectSound(std::vector(lines.begin(), lines.begin() + i));
    for (const StringView name : {u"targets", u"variables", u"project", u"target", u"rootaction",
                                  u"tkwaction", u"target.args", u"variable", u"unknown", u"end"}) {
      auto replaced = lines;
      replaced[i] = name;
      expectSound(replaced);
    }
  }
  EXPECT_GT(loaded, 100);
}

}  // namespace
}  // namespace Lumra
