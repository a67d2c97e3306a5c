#pragma once

namespace Lumra::Targets {

void RegisterTypes();

}  // namespace Lumra::Targets
