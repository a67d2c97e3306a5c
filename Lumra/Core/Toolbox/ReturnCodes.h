#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

/// The name of the code with which a console host ends, for logs and build servers.
String ReturnCodeToText(int code);

}  // namespace Lumra
