#include "Core/Scripting/Scripting.h"

#include "Core/IoC/IoC.h"
#include "Core/Scripting/ActiveScripting/Engine.h"
#include "Core/Scripting/Functions.h"
#include "Core/Scripting/ManagedEngine.h"
#include "Core/Scripting/Objects/Objects.h"
#include "Core/Scripting/Provider.h"

namespace Lumra {

void Scripting::RegisterTypes() {
  TCoreIoCRegister::RegisterSingleton<IKWScriptEngineProvider, TKWScriptEngineProvider>();
  TCoreIoCRegister::RegisterSingleton<IKWScriptEngineHelper, TKWScriptEngineHelper>();
  const auto provider = TCoreIoC::Resolve<IKWScriptEngineProvider>();
  provider->RegisterEngineClass(VBScriptEngineClass());
  provider->RegisterEngineClass(JavaScriptEngineClass());
  provider->RegisterEngineClass(PythonEngineClass());
  RegisterScriptFunctions();
  RegisterScriptObjects();
}

}  // namespace Lumra
