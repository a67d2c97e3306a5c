#pragma once

#include <vector>

#include "Lumra/Base/Text.h"

namespace Lumra::CommandLine {

struct TStringUtils {
  /// The texts between the separators, without empty ones.
  static std::vector<String> Split(StringView text, StringView separator);
  /// Breaks lines behind one of the characters. A word that is wider keeps its line for itself.
  static std::vector<String> Wrap(StringView text, int width, StringView breakCharacters);
};

/// Of the terminal that the output goes to. Without one nothing needs to be wrapped.
int GetConsoleWidth();

/// The program as it was called, and its arguments.
std::vector<String> GetProcessArguments();

}  // namespace Lumra::CommandLine
