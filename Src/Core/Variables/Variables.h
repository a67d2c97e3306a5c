#pragma once

#include "Core/IoC/IoC.h"
#include "Core/Variables/Variable.h"

namespace Lumra {

struct TVariableFactory {
  /// Hosts may have registered a class of their own.
  static Ref<IVariable> Create() { return TCoreIoC::Resolve<IVariable>(); }
};

namespace Variables {
void RegisterTypes();
}

}  // namespace Lumra
