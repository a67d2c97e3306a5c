#include "Base/ClassInfo.h"
#include "Core/Classes/LockList.h"
#include "Core/Stepping/TargetRunner.h"
#include "Core/Variables/Passwords.h"

namespace Lumra {

/// The fields that all records of a target share, as far as this one has them.
template <class T> T TTargetRunner::MessageOfTarget() const {
  T message;
  if constexpr (requires { message.TargetCurrentID; }) {
    message.TargetCurrentID = FTarget->GetObjectID();
  }
  if constexpr (requires { message.TargetID; }) message.TargetID = FTarget->GetTargetID();
  if constexpr (requires { message.ActionListInstance; }) {
    message.ActionListInstance = FTarget->GetRunInstance();
  }
  if constexpr (requires { message.TargetInstance; }) {
    message.TargetInstance = FTarget->GetRunInstance();
  }
  if constexpr (requires { message.ActionListName; }) {
    message.ActionListName = FTarget->GetListName();
  }
  if constexpr (requires { message.IsAsync; }) message.IsAsync = FCall.IsAsync;
  return message;
}

/// The same for an action of it.
template <class T> T TTargetRunner::MessageOf(const IKWAction& action) const {
  T message = MessageOfTarget<T>();
  if constexpr (requires { message.ActionID; }) message.ActionID = action.GetObjectID();
  if constexpr (requires { message.ActionInstance; }) {
    message.ActionInstance = action.GetRunCount();
  }
  if constexpr (requires { message.OriginalActionID; }) {
    message.OriginalActionID = action.GetOriginalActionID();
  }
  if constexpr (requires { message.ActionClassName; }) {
    message.ActionClassName = action.GetActionTypeID();
    if (message.ActionClassName.empty()) {
      message.ActionClassName = FindInterface<TWeakReferencedObject>(&action)->GetClassInfo().Name;
    }
  }
  if constexpr (requires { message.ActionStatus; }) {
    message.ActionStatus = action.GetActionStatus();
  }
  if constexpr (requires { message.ActionHidden; }) {
    message.ActionHidden = action.GetHideActionFromLog();
  }
  if constexpr (requires { message.ParentActionID; }) {
    const auto parent = action.GetParent();
    message.ParentActionID = action.GetParentActionID();
    // The root of a branch stands for the group.
    if (parent && message.ParentActionID.empty() && FTarget->GetIsPseudoActionList()) {
      message.ParentActionID = parent->GetObjectID();
    }
    message.ParentActionInstance = parent ? parent->GetRunCount() : 0;
  }
  return message;
}

static String ExpandLogTitle(IKWAction& action) {
  const String title = action.GetActionLogTitle();
  if (!action.GetExpandActionLogTitle()) return title;
  try {
    return HidePasswords(action.SafeExpandExpression(title, true));
  } catch (const Exception&) {
    return title;
  }
}

TFailure TTargetRunner::GetFailure(IKWAction& action) {
  return {HidePasswords(action.GetErrorActionDescription()), HidePasswords(action.GetErrors())};
}

void TTargetRunner::SendTargetStartMessage() {
  if (FTarget->GetIsPseudoActionList()) return;
  if (!FCall.IsAsync) FTarget->IncRunInstance();
  Post([&] {
    auto message = MessageOfTarget<TCoreActionListStartMessage>();
    if (FCall.Caller) {
      message.ParentActionID = FCall.Caller->GetObjectID();
      message.ParentActionInstance = FCall.Caller->GetRunCount();
    }
    return message;
  });
}

void TTargetRunner::SendTargetEndMessage() {
  CloseParentsOf(nullptr);
  if (FTarget->GetIsPseudoActionList()) return;
  Post([&] {
    auto message = MessageOfTarget<TCoreActionListEndMessage>();
    message.ActionListResult = FState->GetRunResult();
    return message;
  });
}

void TTargetRunner::SendTargetMessage(const String& text, TStatusTag tag) {
  Post([&] {
    auto message = MessageOfTarget<TCoreTargetStatusMessage>();
    if (FCall.Caller) {
      message.ParentTargetID = FCall.Caller->GetObjectID();
      message.ParentTargetInstance = FCall.Caller->GetRunCount();
    }
    message.TargetName = FTarget->GetListName();
    message.Status = tag;
    message.MessageText = text;
    return message;
  });
}

void TTargetRunner::SendActionStartMessage(IKWAction& action) {
  Post([&] {
    auto message = MessageOf<TCoreActionStartMessage>(action);
    message.ActionImageIndex = action.GetImageIndex();
    message.ActionName = action.InternalGetActionName();
    message.ActionDescription = action.GetDescription();
    message.ActionLogTitle = ExpandLogTitle(action);
    message.IgnoreErrors = action.GetIgnoreFailure();
    return message;
  });
}

void TTargetRunner::SendActionEndMessage(IKWAction& action, bool result) {
  Post([&] {
    auto message = MessageOf<TCoreActionEndMessage>(action);
    message.ActionLogTitle = ExpandLogTitle(action);
    message.ActionResult = result;
    if (action.GetActionType() == TKWActionType::atCatchAction &&
        action.GetActionStatus() == TKWActionStatus::bsCompleted) {
      message.MessageSubType = TCoreEndActionMessageSubType::msExceptionHandled;
    }
    return message;
  });
}

void TTargetRunner::SendActionChildrenDoneMessage(IKWAction& action) {
  Post([&] {
    auto message = MessageOf<TCoreActionChildrenDoneMessage>(action);
    message.ActionResult = action.GetActionStatus() != TKWActionStatus::bsError;
    message.MessageText = ExpandLogTitle(action);
    message.HasChildErrors = action.GetHasChildErrors();
    return message;
  });
}

void TTargetRunner::SendActionBreakPointMessage(const IKWAction& action) {
  Post([&] { return MessageOf<TCoreActionBreakPointMessage>(action); });
}

void TTargetRunner::SendActionEndBreakPointMessage(const IKWAction& action) {
  Post([&] { return MessageOf<TCoreActionEndBreakPointMessage>(action); });
}

void TTargetRunner::SendMessage(const IKWAction& action, const String& text, TStatusTag tag) {
  if (action.GetSuppressStatusMessages()) return;
  Post([&] {
    auto message = MessageOf<TCoreActionStatusMessage>(action);
    message.Status = tag;
    message.MessageText = HidePasswords(text);
    message.ActionIgnoreErrors = action.GetIgnoreFailure();
    return message;
  });
}

void TTargetRunner::SendProgress(const IKWAction& action, const String& status, int progress) {
  Post([&] {
    auto message = MessageOf<TCoreActionProgressMessage>(action);
    message.MessageText = HidePasswords(status);
    message.Progress = std::clamp(progress, 0, 100);
    return message;
  });
}

template <class F>
void TTargetRunner::SendMetric(const IKWAction& action, const String& category, const String& name,
                               bool isSingleton, const F& setValue) {
  Post([&] {
    auto message = MessageOf<TCoreMetricsDataMessage>(action);
    message.Category = category;
    message.Name = name;
    message.Singleton = isSingleton;
    setValue(message);
    return message;
  });
}

void TTargetRunner::SendMetricInt(const IKWAction& action, const String& category,
                                  const String& name, int value, bool isSingleton) {
  SendMetric(action, category, name, isSingleton, [&](TCoreMetricsDataMessage& message) {
    message.MetricType = TCoreMetricType::mtInt;
    message.IntValue = value;
  });
}

void TTargetRunner::SendMetricString(const IKWAction& action, const String& category,
                                     const String& name, const String& value, bool isSingleton) {
  SendMetric(action, category, name, isSingleton, [&](TCoreMetricsDataMessage& message) {
    message.MetricType = TCoreMetricType::mtString;
    message.StringValue = HidePasswords(value);
  });
}

void TTargetRunner::SendStartMessageGroup(const IKWAction& action, const String& name,
                                          TStatusTag tag, TMessageGroupType type) {
  {
    const std::lock_guard lock(FMessageGroupLock);
    FMessageGroups.push_back(name);
  }
  Post([&] {
    auto message = MessageOf<TCoreActionStartMessageGroupMessage>(action);
    message.MessageGroupType = type;
    message.MessageGroupName = HidePasswords(name);
    message.Status = tag;
    return message;
  });
}

void TTargetRunner::SendEndMessageGroup(const IKWAction& action, TStatusTag tag) {
  String name;
  {
    const std::lock_guard lock(FMessageGroupLock);
    if (!FMessageGroups.empty()) {
      name = FMessageGroups.back();
      FMessageGroups.pop_back();
    }
  }
  Post([&] {
    auto message = MessageOf<TCoreActionEndMessageGroupMessage>(action);
    message.GroupName = HidePasswords(name);
    message.Status = tag;
    return message;
  });
}

void TTargetRunner::SendActionGroupEndMessage(const IKWAction& action, bool result) {
  Post([&] {
    auto message = MessageOf<TCoreActionEndGroupMessage>(action);
    message.ActionResult = result;
    return message;
  });
}

void TTargetRunner::SendActionPausingMessage(const IKWAction& action) {
  FState->SetCurrentActionCanSkipPause(true);
  FState->SetCanTerminate(true);
  FCall.Stepper->TargetUpdated();
  Post([&] {
    TCoreActionPausingMessage message;
    message.Milliseconds = action.GetPauseInterval();
    return message;
  });
}

void TTargetRunner::SendActionContinuingMessage(const IKWAction& action) {
  FState->SetCanTerminate(action.GetCanTerminate());
  Post([] { return TCoreActionContinuingMessage(); });
}

void TTargetRunner::SendSetLogTitleMessage(const String& title) {
  Post([&] {
    TCoreBuildSetLogTitleMessage message;
    message.LogTitle = HidePasswords(title);
    return message;
  });
}

void TTargetRunner::SendSetActionLogTitleMessage(const IKWAction& action, const String& title) {
  Post([&] {
    auto message = MessageOf<TCoreActionSetLogTitleMessage>(action);
    message.LogTitle = HidePasswords(title);
    return message;
  });
}

void TTargetRunner::SendExportLogMessage() {
  Post([&] {
    TCoreBuildExportLogMessage message;
    if (FNextAction) message.CallingActionID = FNextAction->GetObjectID();
    return message;
  });
}

String TTargetRunner::GetCurrentActionListID() const { return FTarget->GetObjectID(); }

void TTargetRunner::Synchronize(const std::function<void()>& method) {
  // A branch has no way there.
  if (!FCall.IsAsync) MainThread::Synchronize(method);
}

void TTargetRunner::LockObject(StringView name) { LockList()->Lock(name); }
void TTargetRunner::UnLockObject(StringView name) { LockList()->Unlock(name); }

}  // namespace Lumra
