#include "Core/CIContext/CIContext.h"

#include "Core/CIContext/TidewallContext.h"
#include "Core/CIContext/TriggerFiles.h"
#include "Core/Scripting/Service.h"

namespace Lumra::CIContext {

void RegisterTypes() {
  TriggerFiles() = New<TKWTriggerFiles>();
  CoreScriptingService()->RegisterGlobalObject(u"Tidewall", DispatchFor(TidewallContext()));
}

}  // namespace Lumra::CIContext
