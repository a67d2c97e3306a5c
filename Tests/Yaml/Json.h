#pragma once

#include "Lumra/Yaml/Yaml.h"

namespace Lumra {

/// What a test sees of a value: compact JSON.
inline String ToJSON(const Ref<IYAMLValue>& value) {
  const auto options = TYAML::CreateWriterOptions();
  options->SetPrettyPrint(false);
  return TYAML::WriteToJSONString(value, options);
}

inline String ToJSON(StringView yaml) { return ToJSON(TYAML::LoadFromString(yaml)->GetRoot()); }

}  // namespace Lumra
