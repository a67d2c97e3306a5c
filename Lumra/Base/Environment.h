#pragma once

#include <vector>

#include "Lumra/Base/Text.h"

namespace Lumra {

class TStringList;

/// Environment variables in the order of their appearance. Names ignore case but keep their
/// spelling, and of two that differ only in case the one spelled as asked for comes first.
class TEnvBlock {
 public:
  TEnvBlock() = default;
  /// From the form that the system uses. In this one the case of names counts, as for programs:
  /// "Home" is not where "HOME" is.
  explicit TEnvBlock(char** variables);

  void Clear() { FVariables.clear(); }
  /// The environment of this process, in place of what was here.
  void LoadCurrentEnvironmentBlock();
  /// The variables of the other, in place of those here.
  void Load(const TEnvBlock& other) { FVariables = other.FVariables; }
  std::optional<String> Get(StringView name) const;
  /// EArgumentException for a name that is empty or has a "=".
  void AddOrSet(StringView name, StringView value);
  /// Of "Name=Value" lines; others are ignored.
  void ApplyValues(const TStringList& lines);
  void RemoveVariable(StringView name);
  /// "Name=Value".
  std::vector<String> GetEnvironmentBlock() const;
  /// The same as lines.
  String GetEnvironmentBlockText() const;

 private:
  struct TVariable {
    String Name, Value;
  };

  std::vector<TVariable>::const_iterator Find(StringView name) const;

  std::vector<TVariable> FVariables;
  bool FIsExact = false;
};

/// The environment of this process and of the children it will start: a table of our own, since the
/// system's must not change while threads run.
namespace Environment {

std::optional<String> Get(StringView name);
/// For people, who may spell it in another case.
std::optional<String> GetInAnyCase(StringView name);
/// EArgumentException for a name that is empty or has a "=".
void Set(StringView name, StringView value);
void Remove(StringView name);
/// "Name=Value", in the order of their appearance.
std::vector<String> GetAll();
/// A copy, in which the case of names counts.
TEnvBlock GetBlock();

}  // namespace Environment

}  // namespace Lumra
