#pragma once

#include "Lumra/Core/Interfaces/Variables.h"
#include "Lumra/Core/IoC/IoC.h"

namespace Lumra {

struct TVariableFactory {
  /// Hosts may have registered a class of their own.
  static Ref<IVariable> Create() { return TCoreIoC::Resolve<IVariable>(); }
};

}  // namespace Lumra
