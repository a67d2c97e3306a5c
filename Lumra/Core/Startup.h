#pragma once

namespace Lumra {

// The main thread of a host calls these.

/// The first call of all. Further ones do nothing. What it throws ends the host.
void InitCore();
/// The last call, once all application instances and project runners have gone: releases what
/// scripts see. The core cannot be started again.
void ShutDownCore();

}  // namespace Lumra
