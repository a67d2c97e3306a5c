#pragma once

#include <initializer_list>
#include <variant>

#include "Lumra/Base/Text.h"

namespace Lumra {

struct TFormatArgument {
  template <std::integral T> TFormatArgument(T value) : Value(int64_t(value)) {}
  TFormatArgument(char16_t) = delete;  // would be shown as a number
  TFormatArgument(double value) : Value(value) {}
  TFormatArgument(StringView value) : Value(value) {}
  TFormatArgument(const String& value) : Value(StringView(value)) {}
  TFormatArgument(const char16_t* value) : Value(StringView(value)) {}

  std::variant<int64_t, double, StringView> Value;
};

String FormatList(StringView pattern, std::initializer_list<TFormatArgument> arguments);

/// Puts the arguments in place of "%s" (a text or any other), "%d", "%u" and "%x" (whole numbers),
/// "%f", "%e", "%g" and "%n" (numbers). Between percent sign and letter may stand, in this
/// order: the argument's place and a colon, "-" to align left, a width, a point and a precision.
/// EConvertError when pattern and arguments do not fit.
template <class... A> String Format(StringView pattern, const A&... arguments) {
  return FormatList(pattern, {TFormatArgument(arguments)...});
}

}  // namespace Lumra
