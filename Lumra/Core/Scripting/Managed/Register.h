#pragma once

#include <functional>

namespace Lumra {

/// Makes available what needs managed code, which itself starts with its first use. Hosts call this
/// after InitCore; further calls do nothing. Exception when this machine cannot run managed code:
/// then each use of it fails and says why.
void KWRegister();

/// For those who need managed code: this is called by KWRegister, in the order of registration, or
/// at once if that has been.
void WhenManagedCodeIsRegistered(const std::function<void()>& hook);

}  // namespace Lumra
