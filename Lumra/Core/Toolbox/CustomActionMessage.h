#pragma once

#include "Lumra/Core/Actions/Custom/NumberedMethods.h"

namespace Lumra {

/// A name with a text, for hosts that pass such on to the actions of packages.
class TKWCustomActionMessageImpl : public TNumberedMethods<> {
 public:
  explicit TKWCustomActionMessageImpl(const String& name) : FName(name) {}
  static void Describe(TDescription<TKWCustomActionMessageImpl, TWeakReferencedObject>& info) {
    using T = TKWCustomActionMessageImpl;
    info.Method(u"Get_Name", &T::GetName);
    info.Method(u"Set_Name", &T::SetName, u"Name");
    info.Method(u"Get_Params", &T::GetParams);
    info.Method(u"Set_Params", &T::SetParams, u"Params");
  }
  const TClassInfo& GetClassInfo() const override {
    return ClassInfoOf<TKWCustomActionMessageImpl>();
  }

  String GetName() const { return FName; }
  void SetName(const String& name) { FName = name; }
  String GetParams() const { return FParams; }
  void SetParams(const String& params) { FParams = params; }

 private:
  String FName, FParams;
};

}  // namespace Lumra
