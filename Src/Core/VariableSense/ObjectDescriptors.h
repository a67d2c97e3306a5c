#pragma once

#include "Core/Interfaces/Variables.h"
#include "Core/VariableSense/Descriptor.h"

namespace Lumra {

/// A variable, with the members of its value. That is read when it is first needed.
class TVariableDescriptor : public TWeakReferencedObject, public virtual IDescriptor {
 public:
  /// The guard and the expander, for macros, must live as long as the descriptor. Masked passwords
  /// are "****".
  TVariableDescriptor(const Ref<IVariable>& variable, IVariableAntiRecursion& guard,
                      const TVariableExpanderFunc& expander, bool masksPasswords)
      : FVariable(variable), FGuard(guard), FExpander(expander), FMasksPasswords(masksPasswords) {}

  const Ref<IVariable>& GetVariable() const { return FVariable; }

  String GetObjectTypeName() const override { return u"variable"; }
  std::vector<String> GetMemberNames() const override;
  Ref<IDescriptor> TryGetMember(StringView name) override;
  Variant GetValue() override;

 private:
  StringView GetValueTypeName() const;

  const Ref<IVariable> FVariable;
  IVariableAntiRecursion& FGuard;
  const TVariableExpanderFunc& FExpander;
  const bool FMasksPasswords;
  std::optional<Variant> FValue;
};

/// The object of this name that references can begin with: the project as "KW", its property sets
/// and file sets, and the files that triggered the build as "KWTriggerFiles". None when there is
/// none, or no project.
Ref<IDescriptor> FindRootObject(IKWProject* project, StringView name);

}  // namespace Lumra
