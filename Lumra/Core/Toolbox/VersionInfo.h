#pragma once

#include <functional>

#include "Lumra/Core/Interfaces/Actions.h"
#include "Lumra/Core/Interfaces/PropertySets.h"

namespace Lumra {

/// What the version block of a file says.
struct TVersionRec {
  String FileName, FullFileName;
  String FileVersion;  // "1.2.3.4"
  String Signature;
  int MajorVersion = 0, MinorVersion = 0, ReleaseVersion = 0, BuildVersion = 0;
  String CompanyName, FileDescription, InternalName, LegalCopyright, LegalTrademarks;
  String OriginalFilename, ProductName, ProductVersion, Comments;
  bool Loaded = false;
};

/// The version information that a build stamps into a program.
struct TVersionInformation {
  enum TFileType { Application = 1, DLL = 2, Driver = 3, VXD = 5 };

  /// As an action expands its texts: nothing when that fails.
  std::function<std::optional<String>(const String& name, const String& text)> TryExpandExpression;
  int MajorVersion = 0, MinorVersion = 0, ReleaseVersion = 0, BuildVersion = 0;
  String ProductVersion = {};
  bool IsDebug = false, IsPreRelease = false, IsSpecial = false, IsPrivate = false;
  TFileType FileType = Application;
  uint32_t FileSubType = 0;
  int Locale = 1033, CodePage = 1252;
  std::vector<std::pair<String, String>> VersionInfoKeys = {};
  bool IncludeCompileDate = false, LinkFileAndProductVersion = true;
  bool AutoUpdateFileVersionString = true, AutoUpdateProductVersionString = false;
  // For whoever stamps it.
  bool AutoIncBuild = true, IncludeVersionInfo = true;

  String GetFileVersion() const;
  String GetFileVersionString() const;
  String GetProductVersion() const;
  String GetProductVersionString() const;
  /// Long date and short time, as people see them.
  static String GetCompileDate();

  String GetVersionInfoKey(StringView name) const;
  /// An empty value removes it.
  void SetVersionInfoKey(const String& name, const String& value);
};

struct TVersionInfo {
  /// Of this program, if no file is named. What is missing is told through the action.
  static TVersionRec GetVersion(StringView fileName, IKWActionInternal* action = nullptr,
                                TStatusTag tag = TStatusTag::Information);
  static String GetCustomValue(StringView fileName, StringView name);
  /// "0x21L"
  static String GetFileFlagString(const TVersionInformation& version);
  /// Exception for a set that is none of Win32 versions.
  static void LoadFromPropertySet(IPropertySet& propertySet, TVersionInformation& version);

  /// May change both versions, or take over by setting the flag.
  using TCallback =
      std::function<void(String& fileVersion, String& productVersion, bool& isHandled)>;
  /// Appends the lines for a resource compiler. Nothing else can get in through the texts. False
  /// when a text could not be expanded, or when the callback took over.
  static bool GenerateVersionInfoRC(const TVersionInformation& version, std::vector<String>& lines,
                                    const String& moduleName, bool includeHeader,
                                    const TCallback& callback = {});
};

}  // namespace Lumra
