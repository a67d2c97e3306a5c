#pragma once

namespace Lumra {

namespace Scripting {
/// What scripts see, the pool of engines, and the languages that there are.
void RegisterTypes();
}  // namespace Scripting

}  // namespace Lumra
