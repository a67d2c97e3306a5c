#pragma once

namespace Lumra::Scripting {

/// What scripts see, the pool of engines, and the languages that there are.
void RegisterTypes();

}  // namespace Lumra::Scripting
