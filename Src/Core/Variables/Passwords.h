#pragma once

#include "Core/Interfaces/Variables.h"

namespace Lumra {

/// Errors quote values, and so could tell passwords. Those that the namespace sees become "*****".
String HidePasswords(String text, const Ref<IVariableNameSpace>& nameSpace);

}  // namespace Lumra
