#include "Core/Scripting/DispatchBase.h"

namespace Lumra {

Variant TKWInterfacedDispatchWrapper::Invoke(int member, TInvokeKind kind,
                                             std::span<Variant> arguments) {
  Variant result;
  const bool isDone =
      kind == TInvokeKind::Put
          ? InvokePropertyPut(member, arguments.back(), arguments.first(arguments.size() - 1))
          : InvokeMethodOrGet(member, result, arguments);
  if (isDone) return result;
  const String name = GetNameOf(member);
  throw Exception((name.empty() ? u"The object" : u"The member " + name) +
                  u" cannot be used in this way");
}

void TakeAnyText(TClassInfo& info) {
  for (TMethodInfo& method : info.Methods.Own) {
    for (const TTypeInfo*& type : method.ParameterTypes) {
      if (type->Kind == TTypeKind::Text) type = &TypeInfo<Variant>();
    }
  }
}

}  // namespace Lumra
