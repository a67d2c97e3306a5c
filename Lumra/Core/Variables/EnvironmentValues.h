#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

class IVariable;

/// The environment has one value for each name, but projects within each other, or at the same
/// time, can have variables of one name. Each keeps its own here, and the environment has that of
/// the last one written. What somebody else puts there, such as a script, becomes the value of that
/// one.
namespace EnvironmentValues {

struct TOwnValue {
  String Text, Covered;  // what was there before the variable
};

/// None if the variable has put nothing there.
std::optional<TOwnValue> Get(const IVariable& variable, const String& name);
/// Without a text the name is not defined. No variable stands for what is around them all.
void Set(const IVariable* variable, const String& name, const std::optional<String>& text);
/// The environment has again what the variable has covered, or else goes on with its value.
void Remove(const IVariable& variable, bool uncovers);

}  // namespace EnvironmentValues

}  // namespace Lumra
