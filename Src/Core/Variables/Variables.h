#pragma once

#include "Core/Variables/Variable.h"

namespace Lumra {

struct TVariableFactory {
  static Ref<IVariable> Create() { return New<TVariable>(); }
};

namespace Variables {
void RegisterTypes();
}

}  // namespace Lumra
