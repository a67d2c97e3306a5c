#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra::Http {

/// What the status of a response means.
String HttpResultString(int statusCode);

}  // namespace Lumra::Http
