#pragma once

#include "Lumra/Base/ClassInfo.h"

namespace Lumra {

/// What scripts see of a class, for people and tools to read. Types have the names that .NET gives
/// them: "function IndexOf(const Text : String) : Int32;".
String DeclarationOf(const TClassInfo& info);
String DeclarationOf(const TScriptMember& member);

}  // namespace Lumra
