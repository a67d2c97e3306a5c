#include "Core/Stepping/Stepping.h"

#include "Core/IoC/IoC.h"
#include "Core/Serialization/Registry.h"
#include "Core/Stepping/Target.h"
#include "Core/Stepping/TargetCollection.h"
#include "Core/Stepping/TargetDependency.h"
#include "Core/Stepping/TargetParameters.h"

namespace Lumra {

void Stepping::RegisterTypes() {
  TCoreIoCRegister::RegisterType<ITargetCollection, TTargetCollection>();
  TCoreIoCRegister::RegisterType<ITarget, TTarget>();
  TSerializationRegistry::RegisterClasses<TTarget, TTargetCollection, TTargetParameter,
                                          TTargetParametersCollection, TTargetDependency,
                                          TTargetDependencies>();
  // The name of the type in old files.
  TSerializationRegistry::RegisterTypeConversion(u"TKWActionListParamType", u"TTargetParamType",
                                                 [](const String& text) { return text; });
}

}  // namespace Lumra
