#include "Core/Startup.h"

#include <cstdio>
#include <cstdlib>

#include "Core/Actions/Action.h"
#include "Core/Actions/Register.h"
#include "Core/Application.h"
#include "Core/CIContext/CIContext.h"
#include "Core/FileSets/FileSet.h"
#include "Core/Logging/Logging.h"
#include "Core/Packages/CustomActionServices.h"
#include "Core/Process/Process.h"
#include "Core/Project/Project.h"
#include "Core/PropertySets/Registry.h"
#include "Core/Scripting/Scripting.h"
#include "Core/Scripting/Service.h"
#include "Core/Serialization/Registry.h"
#include "Core/Stepping/Stepping.h"
#include "Core/VariableSense/ExpressionExpander.h"
#include "Core/Variables/Variables.h"
#include "Core/XMLObjects/XMLObject.h"
#include "Platform/Descriptors.h"

/// The virtual tables of our interfaces name it 22,000 times, and each start would look it up.
extern "C" [[gnu::visibility("hidden")]] void __cxa_pure_virtual() {
  std::fputs("A function of an interface is called that no class has\n", stderr);
  std::abort();
}

namespace Lumra {

static bool IsInitialised = false;

void InitCore() {
  if (IsInitialised) return;
  OpenStandardStreams();
  RaiseDescriptorLimit();  // each thread takes some
  // Each may use what those before it have registered.
  Serialization::RegisterTypes();
  Process::RegisterTypes();
  Variables::RegisterTypes();
  VariableSense::RegisterTypes();
  Scripting::RegisterTypes();
  Stepping::RegisterTypes();
  FileSets::RegisterTypes();
  PropertySets::RegisterTypes();
  XMLObjects::RegisterTypes();
  Project::RegisterTypes();
  Actions::RegisterTypes();
  RegisterCoreActions();
  Packages::RegisterTypes();
  Logging::RegisterTypes();
  CIContext::RegisterTypes();
  SetApplicationFactory([](bool) -> Ref<IKWApplicationInstance> { return New<TKWApplication>(); });
  IsInitialised = true;
}

void ShutDownCore() {
  if (IsInitialised) CoreScriptingService()->Clear();
}

}  // namespace Lumra
