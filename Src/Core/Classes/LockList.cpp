#include "Core/Classes/LockList.h"

#include <condition_variable>
#include <thread>

namespace Lumra {

namespace {

class TKWLockList : public TWeakReferencedObject, public virtual IKWLockList {
 public:
  void Lock(StringView name) override {
    std::unique_lock lock(FLock);
    // The record stays in its place while anyone holds the lock or waits for it.
    const auto entry = FRecords.try_emplace(LocaleLowerCase(name)).first;
    TRecord& record = entry->second;
    const auto self = std::this_thread::get_id();
    ++record.Users;
    record.IsFree.wait(lock, [&] { return record.Depth == 0 || record.Owner == self; });
    record.Owner = self;
    ++record.Depth;
  }

  void Unlock(StringView name) override {
    const std::lock_guard lock(FLock);
    const auto entry = FRecords.find(LocaleLowerCase(name));
    if (entry == FRecords.end()) return;
    TRecord& record = entry->second;
    if (record.Depth == 0 || record.Owner != std::this_thread::get_id()) return;
    if (--record.Depth == 0) record.IsFree.notify_one();
    if (--record.Users == 0) FRecords.erase(entry);
  }

 private:
  struct TRecord {
    std::condition_variable IsFree;
    std::thread::id Owner;
    int Depth = 0;  // how often its owner has taken the lock
    int Users = 0;  // each Lock that no Unlock has ended, waiting ones too
  };

  std::mutex FLock;
  std::map<String, TRecord> FRecords;
};

}  // namespace

Ref<IKWLockList> LockList() {
  static const Ref<IKWLockList>& list = *new Ref<IKWLockList>(New<TKWLockList>());
  return list;
}

}  // namespace Lumra
