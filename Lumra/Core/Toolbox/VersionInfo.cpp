#include "Lumra/Core/Toolbox/VersionInfo.h"

#include "Lumra/Base/Format.h"
#include "Lumra/Base/Paths.h"
#include "Lumra/Base/StringList.h"
#include "Lumra/Core/Utils/Path.h"
#include "Lumra/Core/Utils/Product.h"
#include "Lumra/Core/Utils/RegularExpression.h"
#include "Lumra/Core/Utils/Strings.h"
#include "Lumra/Platform/VersionResource.h"

namespace Lumra {

/// "1.2.3.4" for a text with four such numbers in it, of which some may be missing.
static std::optional<String> FindNumbers(StringView text) {
  const auto match = RegEx::Match(text, u"(\\d*)\\.(\\d*)\\.(\\d*)\\.(\\d*)");
  if (!match->Success()) return std::nullopt;
  String numbers;
  for (int i = 1; i <= 4; ++i) {
    const auto group = match->Groups()->Item(i);
    const auto number = TextToNumber<int64_t>(group ? group->Value() : String());
    numbers += (i > 1 ? u"." : u"") + NumberToText(number.value_or(0));
  }
  return numbers;
}

String TVersionInformation::GetFileVersion() const {
  return Format(u"%d.%d.%d.%d", MajorVersion, MinorVersion, ReleaseVersion, BuildVersion);
}

String TVersionInformation::GetFileVersionString() const {
  return AutoUpdateFileVersionString ? GetFileVersion() : GetVersionInfoKey(u"FileVersion");
}

String TVersionInformation::GetProductVersion() const {
  if (LinkFileAndProductVersion) return GetFileVersion();
  return ProductVersion.empty() ? GetVersionInfoKey(u"ProductVersion") : ProductVersion;
}

String TVersionInformation::GetProductVersionString() const {
  return AutoUpdateProductVersionString ? GetProductVersion()
                                        : GetVersionInfoKey(u"ProductVersion");
}

String TVersionInformation::GetCompileDate() { return FormatDateTime(u"dddddd t", Now()); }

String TVersionInformation::GetVersionInfoKey(StringView name) const {
  for (const auto& [known, value] : VersionInfoKeys) {
    if (SameText(known, name)) return value;
  }
  return {};
}

void TVersionInformation::SetVersionInfoKey(const String& name, const String& value) {
  const auto found = std::find_if(VersionInfoKeys.begin(), VersionInfoKeys.end(),
                                  [&](const auto& key) { return SameText(key.first, name); });
  if (found == VersionInfoKeys.end()) {
    if (!value.empty()) VersionInfoKeys.emplace_back(name, value);
  } else if (value.empty()) {
    VersionInfoKeys.erase(found);
  } else {
    found->second = value;
  }
}

/// This program has no version block.
static TVersionRec GetOwnVersion() {
  TVersionRec version;
  version.FullFileName = TPathUtils::GetAppFileName();
  version.FileName = ExtractFileName(version.FullFileName);
  version.FileVersion = version.ProductVersion = ProductVersion;
  int* const parts[] = {&version.MajorVersion, &version.MinorVersion, &version.ReleaseVersion,
                        &version.BuildVersion};
  StringView rest = ProductVersion;
  for (int* part : parts) {
    const StringView number = rest.substr(0, rest.find(u'.'));
    *part = TextToNumber<int>(number).value_or(0);
    rest.remove_prefix(std::min(number.size() + 1, rest.size()));
  }
  version.Loaded = true;
  return version;
}

TVersionRec TVersionInfo::GetVersion(StringView fileName, IKWActionInternal* action,
                                     TStatusTag tag) {
  if (fileName.empty()) return GetOwnVersion();
  const auto tell = [&](const String& message) {
    if (action) action->SendMessage(message, tag);
  };
  TVersionRec version;
  const auto resource = TVersionResource::Read(fileName);
  if (!resource) {
    tell(u"Version Information block not in file");
    return version;
  }
  version.FullFileName = fileName;
  version.FileName = ExtractFileName(fileName);
  if (const auto& fixed = resource->Fixed) {
    version.MajorVersion = fixed->FileVersionHigh >> 16;
    version.MinorVersion = fixed->FileVersionHigh & 0xFFFF;
    version.ReleaseVersion = fixed->FileVersionLow >> 16;
    version.BuildVersion = fixed->FileVersionLow & 0xFFFF;
    version.FileVersion = fixed->GetFileVersion();
    version.Signature = Format(u"%.8X", fixed->Signature);
  } else {
    tell(u"Can't read fixed file information (VerQueryValue returned false)");
  }
  const std::pair<StringView, String*> texts[] = {{u"FileDescription", &version.FileDescription},
                                                  {u"InternalName", &version.InternalName},
                                                  {u"LegalCopyright", &version.LegalCopyright},
                                                  {u"LegalTrademarks", &version.LegalTrademarks},
                                                  {u"OriginalFilename", &version.OriginalFilename},
                                                  {u"ProductName", &version.ProductName},
                                                  {u"ProductVersion", &version.ProductVersion},
                                                  {u"Comments", &version.Comments},
                                                  {u"CompanyName", &version.CompanyName}};
  for (const auto& [name, field] : texts) {
    const auto found = resource->Texts.find(name);
    if (found != resource->Texts.end()) *field = found->second;
  }
  version.Loaded = true;
  return version;
}

String TVersionInfo::GetCustomValue(StringView fileName, StringView name) {
  const auto resource = TVersionResource::Read(fileName);
  if (!resource) return {};
  const auto found = resource->Texts.find(name);
  return found == resource->Texts.end() ? String() : found->second;
}

String TVersionInfo::GetFileFlagString(const TVersionInformation& version) {
  const int flags = version.IsDebug * 0x01 | version.IsPreRelease * 0x02 |
                    version.IsPrivate * 0x08 | version.IsSpecial * 0x20;
  return Format(u"0x%.2XL", flags);
}

void TVersionInfo::LoadFromPropertySet(IPropertySet& propertySet, TVersionInformation& version) {
  const bool hasTexts = SameText(propertySet.TypeName(), u"Win32 Version Info");
  if (!hasTexts && !SameText(propertySet.TypeName(), u"Win32 Version Numbers")) {
    throw EArgumentException(u"Invalid property set passed to TVersionInfo.LoadFromPropertySet!");
  }
  if (hasTexts) version.VersionInfoKeys.clear();

  using T = TVersionInformation;
  static const TNameMap<int T::*> Numbers = {{u"MajorVersion", &T::MajorVersion},
                                             {u"MinorVersion", &T::MinorVersion},
                                             {u"ReleaseVersion", &T::ReleaseVersion},
                                             {u"BuildVersion", &T::BuildVersion},
                                             {u"Locale", &T::Locale},
                                             {u"CodePage", &T::CodePage}};
  static const TNameMap<bool T::*> Flags = {
      {u"FileFlagSpecial", &T::IsSpecial},       {u"SpecialBuild", &T::IsSpecial},
      {u"FileFlagPrivate", &T::IsPrivate},       {u"PrivateBuild", &T::IsPrivate},
      {u"FileFlagPreRelease", &T::IsPreRelease}, {u"PreReleaseBuild", &T::IsPreRelease},
      {u"FileFlagDebug", &T::IsDebug},           {u"DebugBuild", &T::IsDebug}};
  // True unless they say otherwise.
  static const TNameMap<bool T::*> Settings = {
      {u"AutoUpdateFileVersionString", &T::AutoUpdateFileVersionString},
      {u"AutoUpdateProductVersionString", &T::AutoUpdateProductVersionString},
      {u"LinkProductVersion", &T::LinkFileAndProductVersion},
      {u"IncludeCompileDate", &T::IncludeCompileDate}};
  static const TNameMap<T::TFileType> FileTypes = {{u"DLL", T::DLL},
                                                   {u"FileTypeDLL", T::DLL},
                                                   {u"FileTypeDRV", T::Driver},
                                                   {u"FileTypeVXD", T::VXD}};
  const auto names = New<TStringList>();
  names->SetDelimitedText(propertySet.GetPropertyList());
  for (const auto& [name, object] : *names) {
    if (name == u"ObjectID" || name == u"Name") continue;
    const String value = propertySet.GetPropertyAsString(name, true);
    const auto number = TextToNumber<int64_t>(value);
    const auto flag = TextToBoolean(value);
    if (const auto field = Numbers.find(name); field != Numbers.end()) {
      version.*field->second = int(number.value_or(0));
    } else if (const auto field = Flags.find(name); field != Flags.end()) {
      const bool isSet = version.*field->second = flag.value_or(false);
      const bool isKept = field->second == &T::IsPrivate || field->second == &T::IsPreRelease;
      if (isKept) version.SetVersionInfoKey(name, isSet ? value : u"");
    } else if (const auto field = Settings.find(name); field != Settings.end()) {
      version.*field->second = flag.value_or(true);
    } else if (const auto type = FileTypes.find(name); type != FileTypes.end()) {
      if (flag.value_or(false)) {
        version.FileType = type->second;
      } else if (version.FileType == type->second) {
        version.FileType = T::Application;
      }
    } else if (name == u"ProductVersion") {
      version.ProductVersion = value;
    } else if (name == u"FileSubType") {
      version.FileSubType = uint32_t(number.value_or(0));
    } else if (name == u"FileVersionString" || name == u"ProductVersionString") {
      version.SetVersionInfoKey(name.substr(0, name.size() - StringView(u"String").size()), value);
    } else {
      version.SetVersionInfoKey(name, value);
    }
  }
}

/// For the inside of quotes. A doubled quote and a backslash with what follows it are escapes that
/// the author has written; a quote alone would end the text.
static String EscapeForRC(StringView text) {
  String escaped;
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t c = text[i], next = i + 1 < text.size() ? text[i + 1] : u'\0';
    if (c == u'"') {
      escaped += u"\"\"";
      i += next == u'"';
    } else if (c == u'\r' || c == u'\n') {
      escaped += u"\\n";
      i += c == u'\r' && next == u'\n';
    } else if (c != u'\\') {
      escaped += c;
    } else if (!next) {
      escaped += u"\\\\";
    } else {
      escaped += c;
      if (next == u'"' || next == u'\r' || next == u'\n') continue;
      escaped += next;
      ++i;
    }
  }
  return escaped;
}

bool TVersionInfo::GenerateVersionInfoRC(const TVersionInformation& version,
                                         std::vector<String>& lines, const String& moduleName,
                                         bool includeHeader, const TCallback& callback) {
  const auto expand = [&](const String& name, const String& text) {
    return version.TryExpandExpression ? version.TryExpandExpression(name, text) : std::nullopt;
  };
  const auto withCommas = [](String text) {
    std::replace(text.begin(), text.end(), u'.', u',');
    return text;
  };
  TVersionInformation copy = version;
  if (!version.IsSpecial) copy.SetVersionInfoKey(u"SpecialBuildDetails", u"");
  if (version.IncludeCompileDate) copy.SetVersionInfoKey(u"CompileDate", copy.GetCompileDate());
  auto keys = copy.VersionInfoKeys;

  if (includeHeader) lines.push_back(u"1 VERSIONINFO");
  String fileVersion = version.GetFileVersion();
  const auto expanded = expand(u"ProductVersion", version.GetProductVersion());
  if (!expanded) return false;
  String productVersion = *expanded;
  if (version.LinkFileAndProductVersion || productVersion.empty()) productVersion = fileVersion;
  if (fileVersion == u"0.0.0.0") fileVersion = FindNumbers(productVersion).value_or(fileVersion);
  bool isHandled = false;
  if (callback) callback(fileVersion, productVersion, isHandled);
  if (isHandled) return false;

  for (const char16_t* name : {u"FileVersion", u"ProductVersion"}) {
    const auto isSame = [&](const auto& key) { return SameText(key.first, name); };
    if (std::none_of(keys.begin(), keys.end(), isSame)) keys.emplace_back(name, u"");
  }
  lines.push_back(u"FILEVERSION " + withCommas(fileVersion));
  lines.push_back(u"PRODUCTVERSION " +
                  withCommas(FindNumbers(productVersion).value_or(fileVersion)));
  lines.push_back(u"FILEFLAGSMASK 0x3FL");
  lines.push_back(u"FILEFLAGS " + GetFileFlagString(version));
  lines.push_back(u"FILEOS 0x40004L");
  lines.push_back(Format(u"FILETYPE 0x%dL", int(version.FileType)));
  lines.push_back(Format(u"FILESUBTYPE 0x%.2XL", version.FileSubType));
  lines.push_back(u"BEGIN");
  lines.push_back(u"    BLOCK \"StringFileInfo\"");
  lines.push_back(u"    BEGIN");
  lines.push_back(Format(u"         BLOCK \"%.4X%.4X\"", version.Locale, version.CodePage));
  lines.push_back(u"         BEGIN");
  for (const auto& [name, text] : keys) {
    String value = text;
    for (const char16_t* reference : {u"$(ModuleName)", u"$(MSBuildProjectName)"}) {
      value = FastReplace(value, reference, moduleName, false);
    }
    auto written = expand(name, value);
    if (!written) return false;
    const bool isFileVersion = SameText(name, u"FileVersion");
    const bool isProductVersion = SameText(name, u"ProductVersion");
    if (isFileVersion && version.AutoUpdateFileVersionString) written = fileVersion;
    if (isProductVersion && version.AutoUpdateProductVersionString) written = productVersion;
    if (!isFileVersion && !isProductVersion && Trim(*written).empty()) continue;
    lines.push_back(
        Format(u"              VALUE \"%s\", \"%s\\0\"", EscapeForRC(name), EscapeForRC(*written)));
  }
  lines.push_back(u"         END");
  lines.push_back(u"    END");
  lines.push_back(u"    BLOCK \"VarFileInfo\"");
  lines.push_back(u"    BEGIN");
  lines.push_back(
      Format(u"         VALUE \"Translation\", 0x%.4X, %d", version.Locale, version.CodePage));
  lines.push_back(u"    END");
  lines.push_back(u"END");
  return true;
}

}  // namespace Lumra
