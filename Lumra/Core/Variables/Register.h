#pragma once

namespace Lumra::Variables {

void RegisterTypes();

}  // namespace Lumra::Variables
