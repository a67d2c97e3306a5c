#pragma once

namespace Lumra::CIContext {

/// Shows the build server's context to scripts, and makes the list of trigger files.
void RegisterTypes();

}  // namespace Lumra::CIContext
