#pragma once

#include <vector>

#include "Lumra/Base/Text.h"

namespace Lumra {

/// An installed framework for managed code.
struct TKWDotNetFrameWork {
  String FrameWorkVersion;       // "v4.0"
  int FrameWorkVersionBigInt;    // its rank
  String FrameWorkLocation;      // the folder of its tools and libraries
  String CLRVersion;             // of the runtime that it needs
  String CustomActionDirectory;  // of the assemblies made for it, among those of other versions
  String BackupFramework;        // the version whose tools stand in for missing ones
};

/// Knows which frameworks of a configuration file are installed below a folder, in the order of the
/// file.
class TDotNetFrameWorkInfoService {
 public:
  /// Without the folder there are no frameworks, and the file is not read. Exception when it is
  /// missing or wrong.
  TDotNetFrameWorkInfoService(const String& rootFolder, const String& configFile);

  const std::vector<TKWDotNetFrameWork>& GetFrameWorks() const { return FFrameWorks; }
  const TKWDotNetFrameWork* GetFrameWorkByVersion(StringView version) const;
  const TKWDotNetFrameWork* GetHighestFramework() const;
  /// Where a tool is, or where it was last looked for.
  String GetToolPath(const TKWDotNetFrameWork& frameWork, StringView name) const;

 private:
  std::vector<TKWDotNetFrameWork> FFrameWorks;
};

/// A version as a number, to compare: 40 for "v4.0", 100 for "10.0.1", and 0 for what is none.
int VersionToBigInt(StringView version);

/// The configuration file in the folder of the program, or else that of the product.
String GetDotNetConfigFile(StringView programFolder);

/// The frameworks of this machine.
const TDotNetFrameWorkInfoService& DotNetFrameWorkInfoService();

}  // namespace Lumra
