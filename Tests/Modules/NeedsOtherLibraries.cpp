// A native package that was compiled for other libraries than those that load it.
#include "Lumra/Core/Packages/Context.h"

namespace Lumra {

void DoWhatOtherLibrariesDo();

extern "C" void Initialize() { DoWhatOtherLibrariesDo(); }

}  // namespace Lumra
