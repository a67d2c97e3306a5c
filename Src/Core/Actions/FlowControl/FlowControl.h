#pragma once

namespace Lumra::FlowControl {

void RegisterTypes();

}  // namespace Lumra::FlowControl
