#include "Core/Variables/Variables.h"

#include "Core/IoC/IoC.h"
#include "Core/Serialization/Registry.h"
#include "Core/Variables/AntiRecursion.h"
#include "Core/Variables/GlobalNamespaceManager.h"
#include "Core/Variables/Namespace.h"
#include "Core/Variables/TargetParamValues.h"

namespace Lumra {

void Variables::RegisterTypes() {
  TCoreIoCRegister::RegisterType<IVariable, TVariable>();
  TCoreIoCRegister::RegisterType<IVariableNameSpace, TVariableNamespace>();
  TCoreIoCRegister::RegisterType<IKWAntiRecursionStack, TKWAntiRecursionStack>();
  TCoreIoCRegister::RegisterSingleton<IGlobalVariableNameSpaceManager,
                                      TGlobalVariablesNamespaceManager>();
  TSerializationRegistry::RegisterClasses<TVariable, TVariableNamespace, TTargetParamValue,
                                          TTargetParamValueList>();

  // Older files call these types otherwise, but not their values.
  const TTypeConversion unchanged = [](const String& text) { return text; };
  TSerializationRegistry::RegisterTypeConversion(u"TBasicType", u"TVariableType", unchanged);
  TSerializationRegistry::RegisterTypeConversion(u"TKWVariableType", u"TVariableType", unchanged);
  TSerializationRegistry::RegisterTypeConversion(u"TKWVariableScope", u"TVariableScope", unchanged);
}

}  // namespace Lumra
