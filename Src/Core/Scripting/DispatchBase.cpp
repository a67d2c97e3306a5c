#include "Core/Scripting/DispatchBase.h"

namespace Lumra {

Variant TKWInterfacedDispatchWrapper::Invoke(int member, TInvokeKind kind,
                                             std::span<Variant> arguments) {
  Variant result;
  const bool isDone =
      kind == TInvokeKind::Put
          ? InvokePropertyPut(member, arguments.back(), arguments.first(arguments.size() - 1))
          : InvokeMethodOrGet(member, result, arguments);
  if (!isDone) throw Exception(u"The member cannot be used in this way");
  return result;
}

void TakeAnyText(TClassInfo& info) {
  for (TMethodInfo& method : info.Methods.Own) {
    for (const TTypeInfo*& type : method.ParameterTypes) {
      if (type->Kind == TTypeKind::Text) type = &TypeInfo<Variant>();
    }
  }
}

}  // namespace Lumra
