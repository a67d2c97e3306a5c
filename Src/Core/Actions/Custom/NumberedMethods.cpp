#include "Core/Actions/Custom/NumberedMethods.h"

namespace Lumra {

int TNumberedMethods::GetIDOfName(StringView name) {
  const auto& methods = GetClassInfo().Methods.Own;
  const auto found = std::ranges::find(methods, name, &TMethodInfo::Name);
  return found == methods.end() ? UnknownMember : FirstMember + int(found - methods.begin());
}

Variant TNumberedMethods::Invoke(int member, TInvokeKind kind, std::span<Variant> arguments) {
  const auto& methods = GetClassInfo().Methods.Own;
  const bool isMember = member >= FirstMember && member < FirstMember + int(methods.size());
  if (kind == TInvokeKind::Put || !isMember) {
    throw Exception(u"The member cannot be used in this way");
  }
  return methods[member - FirstMember].Call(*this, arguments);
}

}  // namespace Lumra
