#pragma once

#include <vector>

#include "Base/Text.h"

namespace Lumra {

/// The environment of this process and of the children it will start: a table of our own, since the
/// system's must not change while threads run. Names ignore case but keep their spelling, and of
/// two that differ only in case the one spelled as asked for comes first.
namespace Environment {

std::optional<String> Get(StringView name);
/// EArgumentException for a name that is empty or has a "=".
void Set(StringView name, StringView value);
void Remove(StringView name);
/// "Name=Value", in the order of their appearance.
std::vector<String> GetAll();

}  // namespace Environment

}  // namespace Lumra
