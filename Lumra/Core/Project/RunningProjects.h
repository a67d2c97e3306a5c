#pragma once

#include "Lumra/Core/Interfaces/Project.h"

namespace Lumra {

// The projects that run, each for one owner: its actions can only do one thing at a time.

/// False while another owner has it.
bool TakeProject(const IKWProject& project, const void* owner);
/// Does nothing when another owner has it.
void ReleaseProject(const IKWProject& project, const void* owner);
/// Exception while somebody has it. There may be none.
void CheckNotRunning(const Ref<IKWProject>& project);

}  // namespace Lumra
