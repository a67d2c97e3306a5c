#pragma once

#include "Lumra/Core/Actions/Variables/WriteVariableAction.h"

namespace Lumra {

enum class TAppendSeparator { sepNone, sepCRLF, sepTab };

/// Puts a text behind that of a variable.
class TAppendToVariableAction : public TWriteVariableAction {
 public:
  static void Describe(TDescription<TAppendToVariableAction, TWriteVariableAction>& info);
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TAppendToVariableAction>(); }
  void Loaded() override;

 protected:
  bool Execute() override;
  bool Validate(IKWActionValidationError& error) override;
  String GetFormattedDescription() const override;

 private:
  TAppendSeparator FSeparator = TAppendSeparator::sepNone;
  bool FExpandVariables = true;
  bool FSeparateWithCRLF = false, FSeparateWithTAB = false;  // in old files
};

}  // namespace Lumra
