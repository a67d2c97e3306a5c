#pragma once

#include <vector>

#include "Core/Interfaces/Variables.h"

namespace Lumra {

/// The names in the references of a text, as they stand there. EVariableException for a "$(" that
/// is not closed.
std::vector<StringView> BuildVariableDependancyList(StringView text);

/// The variables of a namespace, each behind those that its default refers to.
/// EKWVariableRecursionException when there is no such order.
std::vector<Ref<IVariable>> InResetOrder(const std::vector<Ref<IVariable>>& variables,
                                         StringView nameSpace);

}  // namespace Lumra
