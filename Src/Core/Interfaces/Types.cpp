#include "Core/Interfaces/Types.h"

namespace Lumra {

String TVariableTypeHelper::Name(TVariableType type) {
  const auto& names = ValueNames<TVariableType>();
  if (size_t(type) >= names.size()) throw Exception(u"Invalid Variable Type");
  return names[size_t(type)].substr(2);  // without "bt"
}

}  // namespace Lumra
