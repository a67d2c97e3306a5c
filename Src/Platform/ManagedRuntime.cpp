#include "Platform/ManagedRuntime.h"

#include "Platform/Modules.h"

namespace Lumra {

Ref<IManagedDomain> CreateManagedDomain(StringView name, const std::vector<String>& folders) {
  using TMake = void (*)(StringView, const std::vector<String>&, Ref<IManagedDomain>&);
  static const auto make = TMake(FindInModule("libLumraManaged.so", "MakeManagedDomain"));
  Ref<IManagedDomain> domain;
  make(name, folders, domain);
  return domain;
}

}  // namespace Lumra
