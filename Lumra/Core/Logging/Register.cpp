#include "Lumra/Core/Logging/Register.h"

#include "Lumra/Core/IoC/IoC.h"
#include "Lumra/Core/Logging/Archive.h"

namespace Lumra::Logging {

namespace {

class TKWBuildHistoryCollection : public TWeakReferencedObject,
                                  public virtual IKWBuildHistoryCollection {
 public:
  Ref<IKWLogArchive> GetLogArchive() const override { return FLogArchive; }
  void SetLogArchive(const Ref<IKWLogArchive>& archive) override { FLogArchive = archive; }
  int GetCount() const override { return FLogArchive->GetLogCount(); }
  Ref<IKWBuildHistoryItem> GetBuildHistoryItemByID(StringView buildID) const override {
    return FLogArchive->GetBuildHistoryItemByID(buildID);
  }
  void DeleteBuildLog(StringView buildID) override { FLogArchive->DeleteBuildLog(buildID); }
  void ClearHistory() override { FLogArchive->Clear(); }

 private:
  Ref<IKWLogArchive> FLogArchive;
};

}  // namespace

void RegisterTypes() {
  TCoreIoCRegister::RegisterType<IKWLogArchive, TKWLogArchive>();
  TCoreIoCRegister::RegisterType<IKWBuildHistoryCollection, TKWBuildHistoryCollection>();
}

}  // namespace Lumra::Logging
