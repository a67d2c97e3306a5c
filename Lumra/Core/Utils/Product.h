#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

/// Major, minor, release and build.
constexpr StringView ProductVersion = u"8.0.0.0";

// Where the files of the product are.
String GetProductIniFileName();      // settings of all users
String GetProductUserIniFileName();  // settings of this user
String GetKWUserVariablesIniFileName();
String GetUserPersistentVarFile();
/// For one of these files, or one beside it, which nobody else may replace.
void MakeFolderOfProduct(StringView fileName);
/// Ends with a delimiter, and is made if need be. Empty when that fails.
String GetDefaultProjectDir();

/// A file that comes with the product, by its name in the folder Data of the sources.
String GetProductDataFile(StringView name);

/// Whether the settings of all users can be changed; found out once.
bool IsKestrelworksINIWritable();
/// What is the user's own, nobody else may read.
void SaveSettings(StringView fileName, StringView text);

}  // namespace Lumra
