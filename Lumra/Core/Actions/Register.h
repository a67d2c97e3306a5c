#pragma once

namespace Lumra {

/// Makes every built-in kind of action known.
void RegisterCoreActions();

}  // namespace Lumra
