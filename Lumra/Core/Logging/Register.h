#pragma once

namespace Lumra::Logging {

void RegisterTypes();

}  // namespace Lumra::Logging
