#pragma once

#include <mutex>

#include "Base/ClassInfo.h"
#include "Core/Classes/KeyedLocks.h"
#include "Core/Interfaces/ProjectObjects.h"

namespace Lumra {

/// Threads may use it at the same time.
class TKWProjectObjectList : public TWeakReferencedObject,
                             public virtual IKWProjectObjectListPrvIntf,
                             public virtual IProjectObjectList {
 public:
  /// As scripts see it.
  static void Describe(TDescription<TKWProjectObjectList, TWeakReferencedObject>& info);
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TKWProjectObjectList>(); }

  int GetCount() const override;
  void AddObject(const Ref<IProjectObject>& object) override;
  void DeleteObject(StringView name, StringView category) override;
  void Clear() override;
  void ResetObjects() override;
  Ref<IProjectObject> GetObjectByName(StringView name, StringView category) const override;
  bool IsDuplicateObject(StringView name, StringView category) const override;
  Ref<IProjectObject> AquireObject(StringView name, StringView category) override;
  void ReleaseObject(const IProjectObject& object) override { FInUse.Unlock(&object); }

  int Get_Count() const override { return GetCount(); }
  Ref<IProjectObject> FindObjectByName(StringView name) const override;
  Ref<IProjectObject> ProjectObjects(int index) const override;
  std::vector<Ref<IProjectObject>> ToList() const override;

 private:
  using TObjects = std::vector<Ref<IProjectObject>>;
  /// Under the lock.
  TObjects::const_iterator Find(StringView name, StringView category) const;

  mutable std::mutex FLock;
  TObjects FObjects;
  /// Those that are acquired, even if they have left the list since.
  TKeyedLocks<const IProjectObject*> FInUse;
};

}  // namespace Lumra
