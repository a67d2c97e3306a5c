#pragma once

#include "Lumra/Base/Guarded.h"
#include "Lumra/Core/Interfaces/ProjectObjects.h"
#include "Lumra/Core/Serialization/SerializableObject.h"

namespace Lumra {

/// The base class of the objects of projects that files hold, too.
class TProjectObject : public TSerializableObject, public virtual IProjectObject {
 public:
  static void Describe(TDescription<TProjectObject, TSerializableObject>& info) {
    using T = TProjectObject;
    info.Published(u"Name", &T::FName);
    // For managed code, where the names of packages for their properties must not hide these.
    info.Method(u"Get_Category", &T::Get_Category);
    info.Method(u"Get_Name", &T::Get_Name);
    info.Method(u"Set_Name", &T::Set_Name, u"Name");
    info.Method(u"Reset", &T::Reset);
  }

  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TProjectObject>(); }

  String Get_Category() const override = 0;
  String Get_Name() const override { return FName; }
  void Set_Name(const String& name) override { FName = name; }
  void Reset() override {}

 private:
  TGuarded<String> FName;
};

}  // namespace Lumra
