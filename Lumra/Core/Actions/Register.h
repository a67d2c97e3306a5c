#pragma once

namespace Lumra {

namespace Actions {
/// What actions of all kinds need: their base and scripts, and the root of each target.
void RegisterTypes();
}  // namespace Actions

/// Makes every built-in kind of action known.
void RegisterCoreActions();

}  // namespace Lumra
