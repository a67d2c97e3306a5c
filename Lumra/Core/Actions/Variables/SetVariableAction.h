#pragma once

#include "Lumra/Core/Actions/Variables/WriteVariableAction.h"

namespace Lumra {

enum class TKWSetVariableModifier {
  smNone,
  smTrim,
  smTrimLeft,
  smTrimRight,
  smIncludeTrailingBackSlash,
  smExcludeTrailingBackSlash,
  smExtractFileName,
  smExtractFilePath,
  smExtractFileDrive,
  smExtractFileExt,
  smShortFileName,
  smAddQuotes,
  smAddDoubleQuotes,
  smStripQuotes,
  smIncrement,
  smDeincrement,
  smLowerCase,
  smUpperCase,
  smEncrypt,
  smDecrypt,
  smRemoveFileExt
};

/// How editors call a modifier.
struct TSetVariableModifierNames {
  StringView Short, Long;
};
const TSetVariableModifierNames& NamesOf(TKWSetVariableModifier modifier);

enum class TKWSetVariableForceType {
  ftDefault,  // what the text looks like
  ftString,
  ftInteger,
  ftFloat,
  ftBoolean,
  ftDateTime,
  ftPassword
};

/// Gives a variable a value, or changes the one that it has.
class TSetVariableAction : public TWriteVariableAction {
 public:
  static void Describe(TDescription<TSetVariableAction, TWriteVariableAction>& info);
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TSetVariableAction>(); }

  /// What a modifier has made of a value, and what the log says of that.
  struct TChange {
    String Value, Message = {};
    TStatusTag Tag = TStatusTag::Information;
  };

 protected:
  bool Execute() override;
  String GetFormattedDescription() const override;
  /// Also when only the variable is a password, or the value is to be encrypted.
  bool IsSecret() const override;
  bool IsStoredInClear() const override;

 private:
  bool CopyDate();
  String GetSource();
  TChange Modify(const String& text) const;
  TChange ChangeExisting();
  /// Of the type that the variable is forced to.
  Variant ToValue(const String& text) const;
  /// What programs get of the variable now: an integer is 2 when set to 2.5, and "true" is "True".
  String GetWritten(const String& text) const;

  bool IsPassword() const { return FForceType == TKWSetVariableForceType::ftPassword; }

  TKWSetVariableModifier FModifier = TKWSetVariableModifier::smNone;
  TKWSetVariableForceType FForceType = TKWSetVariableForceType::ftDefault;
  bool FApplyToExisting = false, FDoExpandExpression = true;
};

}  // namespace Lumra
