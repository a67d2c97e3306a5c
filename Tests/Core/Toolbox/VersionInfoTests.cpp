#include <gmock/gmock.h>

#include "Lumra/Base/Streams.h"
#include "Lumra/Core/Toolbox/VersionInfo.h"
#include "Lumra/Core/Utils/Product.h"
#include "Lumra/Platform/Crypto.h"
#include "Tests/OwnFolders.h"

namespace Lumra {
namespace {

using testing::Contains;

TVersionInformation NewVersion() {
  TVersionInformation version;
  version.TryExpandExpression = [](const String&, const String& text) { return text; };
  version.MajorVersion = 1;
  version.MinorVersion = 2;
  version.ReleaseVersion = 3;
  version.BuildVersion = 4;
  return version;
}

std::vector<String> Generate(const TVersionInformation& version, bool isComplete = true) {
  std::vector<String> lines;
  EXPECT_EQ(TVersionInfo::GenerateVersionInfoRC(version, lines, u"App", true), isComplete);
  return lines;
}

TEST(VersionInfo, WritesAScript) {
  TVersionInformation version = NewVersion();
  version.AutoUpdateProductVersionString = true;
  version.SetVersionInfoKey(u"CompanyName", u"Acme");
  version.SetVersionInfoKey(u"Comments", u"Fix \"foo\"");
  EXPECT_THAT(Generate(version),
              testing::ElementsAre(
                  u"1 VERSIONINFO", u"FILEVERSION 1,2,3,4", u"PRODUCTVERSION 1,2,3,4",
                  u"FILEFLAGSMASK 0x3FL", u"FILEFLAGS 0x00L", u"FILEOS 0x40004L", u"FILETYPE 0x1L",
                  u"FILESUBTYPE 0x00L", u"BEGIN", u"    BLOCK \"StringFileInfo\"", u"    BEGIN",
                  u"         BLOCK \"040904E4\"", u"         BEGIN",
                  u"              VALUE \"CompanyName\", \"Acme\\0\"",
                  u"              VALUE \"Comments\", \"Fix \"\"foo\"\"\\0\"",
                  u"              VALUE \"FileVersion\", \"1.2.3.4\\0\"",
                  u"              VALUE \"ProductVersion\", \"1.2.3.4\\0\"", u"         END",
                  u"    END", u"    BLOCK \"VarFileInfo\"", u"    BEGIN",
                  u"         VALUE \"Translation\", 0x0409, 1252", u"    END", u"END"));
}

TEST(VersionInfo, LetsNothingOutOfItsQuotes) {
  const std::pair<const char16_t*, const char16_t*> cases[] = {
      {u"a\"\r\n1 24 \"/etc/passwd", u"a\"\"\\n1 24 \"\"/etc/passwd"},
      {u"C:\\", u"C:\\\\"},
      {u"\"\"quoted\"\"", u"\"\"quoted\"\""},
      {u"a\\tb\\\"", u"a\\tb\\\"\""},
      {u"$(modulename)!", u"App!"}};
  for (const auto& [text, written] : cases) {
    TVersionInformation version = NewVersion();
    version.SetVersionInfoKey(u"Comments", text);
    EXPECT_THAT(Generate(version),
                Contains(u"              VALUE \"Comments\", \"" + String(written) + u"\\0\""));
  }
}

TEST(VersionInfo, TakesVersionsFromEachOther) {
  TVersionInformation version = NewVersion();
  version.LinkFileAndProductVersion = false;
  version.ProductVersion = u"2.0";
  EXPECT_THAT(Generate(version), Contains(u"PRODUCTVERSION 1,2,3,4"));
  version.MajorVersion = version.MinorVersion = version.ReleaseVersion = version.BuildVersion = 0;
  version.ProductVersion = u"01.2.3.4";
  EXPECT_THAT(Generate(version), Contains(u"FILEVERSION 1,2,3,4"));
  version.TryExpandExpression = nullptr;
  Generate(version, false);
}

class VersionResource : public TOwnFolders {
 protected:
  /// A library that a resource compiler and a linker have made of the script above. Between these
  /// parts are only zeros.
  VersionResource() {
    const std::pair<size_t, StringView> parts[] = {
        {0, u"TVp4AAEAAAAEAAAAAAAAAAAAAAAAAAAAQA=="},
        {45,
         u"AAAAAAAAAAAAAAAAAAAAeAAAAA4fug4AtAnNIbgBTM0hVGhpcyBwcm9ncmFtIGNhbm5vdCBiZSBydW4g"
         u"aW4gRE9TIG1vZGUuJAAAUEUAAGSGAQAlXytrAAAAAAAAAADwACIgCwIOAAAAAAAAAg=="},
        {156,
         u"AAAAAAAAAAAAAAAAAAAAgAEAAAAAEAAAAAIAAAYAAAAAAAAABgAAAAAAAAAAIAAAAAIAAAAAAAACAGAB"
         u"AAAQAAAAAAAAEAAAAAAAAAAAEAAAAAAAABAAAAAAAAAAAAAAEA=="},
        {258, u"AAAAAAAAAAAAAAAAAAAAEAAA+AE="},
        {369, u"AAAAAAAAAAAAAAAAAAAALnJzcmMAAAD4AQAAABAAAAACAAAAAgAAAAAAAAAAAAAAAAAAQAAAQA=="},
        {511,
         u"AAAAAAAAAAAAAAAAAAAAAQAQAAAAGAAAgAAAAAAAAAAAAAAAAAAAAQABAAAAMAAAgAAAAAAAAAAAAAAA"
         u"AAAAAQAJBAAASAAAAGAQAACYAQ=="},
        {593,
         u"AAAAAAAAAAAAAAAAAAAAmAE0AAAAVgBTAF8AVgBFAFIAUwBJAE8ATgBfAEkATgBGAE8AAAAAAL0E7/4A"
         u"AAEAAgABAAQAAwACAAEABAADAD8AAAAAAAAABAAEAAEAAAAAAAAAAAAAAAAAAAD4AAAAAQBTAHQAcgBp"
         u"AG4AZwBGAGkAbABlAEkAbgBmAG8AAADUAAAAAQAwADQAMAA5ADAANABFADQAAAAqAAUAAQBDAG8AbQBw"
         u"AGEAbgB5AE4AYQBtAGUAAAAAAEEAYwBtAGUAAAAAACwACgABAEMAbwBtAG0AZQBuAHQAcwAAAEYAaQB4"
         u"ACAAIgBmAG8AbwAiAAAAMAAIAAEARgBpAGwAZQBWAGUAcgBzAGkAbwBuAAAAAAAxAC4AMgAuADMALgA0"
         u"AAAANAAIAAEAUAByAG8AZAB1AGMAdABWAGUAcgBzAGkAbwBuAAAAMQAuADIALgAzAC4ANAAAAEQAAAAB"
         u"AFYAYQByAEYAaQBsAGUASQBuAGYAbwAAAAAAJAAEAAAAVAByAGEAbgBzAGwAYQB0AGkAbwBuAAAAAAAJ"
         u"BOQEAAAAAAAAAAA="},
    };
    Bytes.resize(1024);
    for (const auto& [place, text] : parts) {
      const std::string part = DecodeBase64(text);
      Bytes.replace(place, part.size(), part);
    }
  }

  const String File = GetPath(u"a.dll");
  std::string Bytes;
};

TEST_F(VersionResource, IsReadFromPrograms) {
  ReplaceFile(File, Bytes);
  const auto version = TVersionInfo::GetVersion(File);
  EXPECT_TRUE(version.Loaded);
  EXPECT_EQ(version.FileName, u"a.dll");
  EXPECT_EQ(version.FileVersion, u"1.2.3.4");
  EXPECT_EQ(version.Signature, u"FEEF04BD");
  EXPECT_EQ(version.CompanyName, u"Acme");
  EXPECT_EQ(version.Comments, u"Fix \"foo\"");
  EXPECT_EQ(TVersionInfo::GetCustomValue(File, u"productversion"), u"1.2.3.4");
  EXPECT_EQ(TVersionInfo::GetCustomValue(File, u"none"), u"");
}

TEST_F(VersionResource, MayBeDamaged) {
  for (size_t size = 0; size < Bytes.size(); size += 37) {
    ReplaceFile(File, std::string_view(Bytes).substr(0, size));
    TVersionInfo::GetVersion(File);
  }
  for (size_t place = 0; place < Bytes.size(); place += 5) {
    std::string damaged = Bytes;
    damaged[place] = char(0xFF);
    ReplaceFile(File, damaged);
    TVersionInfo::GetVersion(File);
  }
  EXPECT_FALSE(TVersionInfo::GetVersion(GetPath(u"none")).Loaded);
}

TEST(VersionInfo, KnowsThisProgram) {
  const auto version = TVersionInfo::GetVersion({});
  EXPECT_TRUE(version.Loaded);
  EXPECT_EQ(version.FileVersion, ProductVersion);
  EXPECT_EQ(version.MajorVersion, 8);
}

}  // namespace
}  // namespace Lumra
