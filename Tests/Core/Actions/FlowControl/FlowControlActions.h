#pragma once

#include "Tests/Core/Actions/Run.h"

namespace Lumra {

class FlowControlActions : public TActionRuns {};

}  // namespace Lumra
