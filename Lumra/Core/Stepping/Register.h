#pragma once

namespace Lumra::Stepping {

void RegisterTypes();

}  // namespace Lumra::Stepping
