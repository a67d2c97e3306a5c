#pragma once

#include "Base/ClassInfo.h"

namespace Lumra {

/// The base of script objects that callers know by numbers: the methods of the class have them from
/// 200 on, in the order of their description. Here the case of names counts.
class TNumberedMethods : public TWeakReferencedObject, public virtual IDispatch {
 public:
  int GetIDOfName(StringView name) override;
  bool IsMethod(int) override { return true; }
  Variant Invoke(int member, TInvokeKind kind, std::span<Variant> arguments) override;

 protected:
  static constexpr int FirstMember = 200;
};

}  // namespace Lumra
