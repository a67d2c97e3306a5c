#include "Core/Variables/Passwords.h"

#include "Core/Utils/Strings.h"

namespace Lumra {

String HidePasswords(String text, const Ref<IVariableNameSpace>& nameSpace) {
  for (auto next = nameSpace; next; next = next->GetParentNamespace()) {
    for (const auto& variable : next->GetMacrosAndPasswords()) {
      if (!variable->GetIsPassword()) continue;
      // Reading a macro could fail just as what the text tells of. It has no value of its own.
      const String password =
          variable->GetIsMacro() ? variable->GetDefaultValue() : variable->GetAsString();
      // The second form is that in the values of other variables.
      for (const String& form : {password, FastReplace(password, u"%%", u"%")}) {
        if (!form.empty()) text = FastReplace(text, form, u"*****");
      }
    }
  }
  return text;
}

}  // namespace Lumra
