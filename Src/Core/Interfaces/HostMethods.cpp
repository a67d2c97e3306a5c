#include "Core/Interfaces/HostMethods.h"

namespace Lumra {

THostMethods& HostMethods() {
  static THostMethods& methods = *new THostMethods;
  return methods;
}

}  // namespace Lumra
