#pragma once

#include "Base/Variant.h"
#include "Core/Classes/InterfacedErrorObject.h"

namespace Lumra {

/// The base of script objects whose members only they know: variables, or values by name. An object
/// with fixed members describes its class instead.
class TKWInterfacedDispatchWrapper : public TInterfacedErrorObject, public virtual IDispatch {
 public:
  Variant Invoke(int member, TInvokeKind kind, std::span<Variant> arguments) override;

 protected:
  // False for a member that cannot be used so. What a method changes in the arguments reaches
  // scripts that pass variables by reference.
  virtual bool InvokeMethodOrGet(int, Variant&, std::span<Variant>) { return false; }
  virtual bool InvokePropertyPut(int, const Variant&, std::span<Variant>) { return false; }
};

}  // namespace Lumra
