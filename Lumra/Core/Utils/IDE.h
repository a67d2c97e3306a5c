#pragma once

namespace Lumra {

/// Whether the host is the IDE, the only one that shows images. It says so before it registers
/// anything, and once for all.
bool IsIDE();
void SetIsIDE();

}  // namespace Lumra
