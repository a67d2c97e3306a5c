#include "Core/Messaging/Messaging.h"
#include "Core/Messaging/MessagingControl.h"

namespace Lumra {

namespace {

class TLumraMessageChannel : public TWeakReferencedObject, public virtual IMessageChannel {
 public:
  bool GetEnabled() const override { return FEnabled; }
  void SetEnabled(bool value) override { FEnabled = value; }
  bool GetIncludeParentID() const override { return FIncludeParentID; }
  void SetIncludeParentID(bool value) override { FIncludeParentID = value; }
  String GetOwnerID() const override {
    const std::lock_guard lock(FLock);
    return FOwnerID;
  }
  void SetOwnerID(const String& value) override {
    const std::lock_guard lock(FLock);
    FOwnerID = value;
  }

  TOnErrorMethod GetOnError() const override {
    const std::lock_guard lock(FLock);
    return FOnError;
  }
  void SetOnError(const TOnErrorMethod& value) override {
    const std::lock_guard lock(FLock);
    FOnError = value;
  }
  void HandleError(const String& errorMessage) override {
    if (const TOnErrorMethod onError = GetOnError()) onError(errorMessage);
  }

  void Subscribe(const Ref<IMessageDispatcher>& value) override {
    const std::lock_guard lock(FLock);
    if (std::find(FDispatchers.begin(), FDispatchers.end(), value) == FDispatchers.end()) {
      FDispatchers.push_back(value);
    }
  }
  void UnSubscribe(const Ref<IMessageDispatcher>& value) override {
    const std::lock_guard lock(FLock);
    std::erase(FDispatchers, value);
  }

  void PostMessage(const TPostedMessage& message) override {
    if (!FEnabled) return;
    TMessagingControl::PushbackIfNeeded();
    for (const Ref<IMessageDispatcher>& dispatcher : GetDispatchers()) {
      if (FEnabled) dispatcher->PostMessage(message);
    }
  }

 private:
  std::vector<Ref<IMessageDispatcher>> GetDispatchers() const {
    const std::lock_guard lock(FLock);
    return FDispatchers;
  }

  std::atomic<bool> FEnabled = true;
  std::atomic<bool> FIncludeParentID = false;
  mutable std::mutex FLock;  // of all that follows
  String FOwnerID;
  TOnErrorMethod FOnError;
  std::vector<Ref<IMessageDispatcher>> FDispatchers;
};

/// Stands for the channel of a parent, in an included project.
class TLumraMessageChannelProxy : public TWeakReferencedObject, public virtual IMessageChannel {
 public:
  explicit TLumraMessageChannelProxy(const Ref<IMessageChannel>& channel)
      : FActualChannel(channel) {}

  bool GetEnabled() const override { return FActualChannel->GetEnabled(); }
  void SetEnabled(bool value) override { FActualChannel->SetEnabled(value); }
  TOnErrorMethod GetOnError() const override { return FActualChannel->GetOnError(); }
  void SetOnError(const TOnErrorMethod& value) override { FActualChannel->SetOnError(value); }
  void HandleError(const String& message) override { FActualChannel->HandleError(message); }
  void Subscribe(const Ref<IMessageDispatcher>& value) override {
    FActualChannel->Subscribe(value);
  }
  void UnSubscribe(const Ref<IMessageDispatcher>& value) override {
    FActualChannel->UnSubscribe(value);
  }
  void PostMessage(const TPostedMessage& message) override { FActualChannel->PostMessage(message); }

  bool GetIncludeParentID() const override { return FIncludeParentID; }
  void SetIncludeParentID(bool value) override { FIncludeParentID = value; }
  String GetOwnerID() const override {
    const std::lock_guard lock(FLock);
    return FIncludeParentID ? FActualChannel->GetOwnerID() + u"," + FOwnerID : FOwnerID;
  }
  void SetOwnerID(const String& value) override {
    const std::lock_guard lock(FLock);
    FOwnerID = value;
  }

 private:
  const Ref<IMessageChannel> FActualChannel;
  std::atomic<bool> FIncludeParentID = false;
  mutable std::mutex FLock;
  String FOwnerID;
};

}  // namespace

Ref<IMessageChannel> TMessageChannelFactory::CreateChannel() { return New<TLumraMessageChannel>(); }

Ref<IMessageChannel> TMessageChannelFactory::CreateProxy(const Ref<IMessageChannel>& channel) {
  return New<TLumraMessageChannelProxy>(channel);
}

}  // namespace Lumra
