#pragma once

#include "Core/Formats/Reader.h"

namespace Lumra {

/// A project of version 1 to 7 as one of today: its document is repaired as the version needs it,
/// and the targets "Main" and "OnFailure" become what "Default" runs.
Ref<IKWProject> LoadLegacyProject(TStream& stream, TProjectFileVersion version);

}  // namespace Lumra
