#pragma once

#include <array>
#include <optional>
#include <variant>

#include "Lumra/Base/Text.h"

namespace Lumra {

/// An identifier without its text, which takes eight times as much memory.
struct TGuid {
  /// None if the text is not exactly what ToText gives.
  static std::optional<TGuid> FromText(StringView text);
  /// In the form "{8C0BA5F2-…}": 38 characters, upper case.
  String ToText() const;
  bool operator==(const TGuid&) const = default;

  std::array<unsigned char, 16> Bytes = {};
};

/// What names an object in files and records: nearly always a GUID, and else whatever text a file
/// gives. It stands for that text, which is only made for those who ask.
class TObjectID {
 public:
  TObjectID() = default;
  TObjectID(const TGuid& guid) : FValue(guid) {}
  template <std::convertible_to<StringView> T> TObjectID(const T& text) : FValue(Parse(text)) {}

  /// None if it is no GUID.
  const TGuid* GetGuid() const { return std::get_if<TGuid>(&FValue); }
  String ToText() const;
  operator String() const { return ToText(); }
  bool IsEmpty() const { return *this == TObjectID(); }
  bool operator==(const TObjectID&) const = default;

 private:
  using TValue = std::variant<TGuid, String>;
  static TValue Parse(StringView text);

  TValue FValue;  // zeros stand for no text
};

TGuid NewGuid();
inline String NewGuidText() { return NewGuid().ToText(); }

}  // namespace Lumra
