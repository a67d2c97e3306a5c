// The settings of an action, and what else only reads and writes a field. Each class of actions
// would repeat it if it stood in the header.
#include "Core/Actions/Action.h"
#include "Core/Actions/BreakPoint.h"
#include "Core/Interfaces/OutputMonitors.h"

namespace Lumra {

const TKWAction::TRareSettings& TKWAction::GetRareSettings() const {
  static const TRareSettings& none = *new TRareSettings;
  return FRareSettings ? *FRareSettings : none;
}

TKWAction::TRareSettings& TKWAction::ChangeRareSettings() {
  if (!FRareSettings) FRareSettings = std::make_unique<TRareSettings>();
  return *FRareSettings;
}

String TKWAction::GetActionTypeID() const { return GetRareSettings().ActionTypeID; }
void TKWAction::SetActionTypeID(const String& id) { ChangeRareSettings().ActionTypeID = id; }
void TKWAction::SetimageIndex(int index) { ChangeRareSettings().ImageIndex = index; }
TObjectID TKWAction::GetOriginalActionID() const {
  return FOriginalActionID ? *FOriginalActionID : GetObjectID();
}
Ref<IKWAction> TKWAction::GetParent() const { return FParent.Data(); }
int TKWAction::GetChildActionCount() const { return int(FChildren.size()); }
bool TKWAction::GetHasChildActions() const { return !FChildren.empty(); }
void TKWAction::RemoveChildren() { FChildren.clear(); }
bool TKWAction::GetIsRootAction() const { return !FParent.IsAlive(); }
void TKWAction::Inject(const Ref<IKWAction>& original) {
  ChangeRareSettings().LinkedAction = original;
}
void TKWAction::SetDescription(const String& description) { FDescription = description; }
String TKWAction::GetActionComment() const { return GetRareSettings().ActionComment; }
void TKWAction::SetActionComment(const String& comment) {
  ChangeRareSettings().ActionComment = comment;
}
uint32_t TKWAction::GetActionTextColor() const { return FActionTextColor; }
void TKWAction::SetActionTextColor(uint32_t color) { FActionTextColor = color; }
bool TKWAction::GetEnabled() const { return FEnabled; }
void TKWAction::SetEnabled(bool isEnabled) { FEnabled = isEnabled; }
bool TKWAction::GetFiltered() const { return FFiltered; }
void TKWAction::SetFiltered(bool isFiltered) { FFiltered = isFiltered; }
bool TKWAction::GetLocked() const { return FLocked; }
void TKWAction::SetLocked(bool isLocked) { FLocked = isLocked; }
bool TKWAction::GetNodeCollapsed() const { return FNodeCollapsed; }
void TKWAction::SetNodeCollapsed(bool isCollapsed) { FNodeCollapsed = isCollapsed; }
bool TKWAction::GetIgnoreFailure() const { return FIgnoreFailure; }
void TKWAction::SetIgnoreFailure(bool ignoresFailure) { FIgnoreFailure = ignoresFailure; }
bool TKWAction::GetExpandActionLogTitle() const { return FExpandActionLogTitle; }
void TKWAction::SetExpandActionLogTitle(bool expandsTitle) { FExpandActionLogTitle = expandsTitle; }
bool TKWAction::GetLogActionProperties() const { return FLogActionProperties; }
void TKWAction::SetLogActionProperties(bool logs) { FLogActionProperties = logs; }
bool TKWAction::GetHideActionFromLog() const { return FHideActionFromLog; }
void TKWAction::SetHideActionFromLog(bool isHidden) { FHideActionFromLog = isHidden; }
bool TKWAction::GetSuppressStatusMessages() const { return FSuppressStatusMessages; }
void TKWAction::SetSuppressStatusMessages(bool suppressed) { FSuppressStatusMessages = suppressed; }
TVariableName TKWAction::GetLogToVariable() const { return GetRareSettings().LogToVariable; }
void TKWAction::SetLogToVariable(const TVariableName& name) {
  ChangeRareSettings().LogToVariable = name;
}
uint32_t TKWAction::GetPauseInterval() const { return FPauseInterval; }
uint32_t TKWAction::GetRetryPauseInterval() const { return FRetryPauseInterval; }
void TKWAction::SetRtryPauseInterval(uint32_t interval) { FRetryPauseInterval = interval; }
uint32_t TKWAction::GetMaxRetryAttempts() const { return FMaxRetryAttempts; }
void TKWAction::SetMaxRetryAttempts(uint32_t attempts) { FMaxRetryAttempts = attempts; }
TKWActionStatus TKWAction::GetActionStatus() const { return FActionStatus; }
int TKWAction::GetRunCount() const { return FRunCount; }
uint32_t TKWAction::GetRetryCount() const { return FRetryCount; }
void TKWAction::SetRetryCount(uint32_t count) { FRetryCount = count; }
bool TKWAction::IsStopSignalled() const { return FStopSignalled; }
bool TKWAction::GetIsPausingAfterRun() const { return FIsPausing; }
bool TKWAction::CanSkipPause() const { return FIsPausing; }
void TKWAction::ResetLocalVariables() { ResetLocalVariablesEx(true); }
void TKWAction::Updated() {}

}  // namespace Lumra
