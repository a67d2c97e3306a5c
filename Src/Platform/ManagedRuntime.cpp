#include "Platform/ManagedRuntime.h"

#include "Platform/Modules.h"

namespace Lumra {

Ref<IManagedDomain> CreateManagedDomain(StringView name, const std::vector<String>& folders) {
  using TCreate = Ref<IManagedDomain> (*)(StringView, const std::vector<String>&);
  static const auto create = TCreate(FindInModule("libLumraManaged.so", "CreateManagedDomain"));
  return create(name, folders);
}

}  // namespace Lumra
