#include "Core/Actions/FlowControl/FlowControl.h"

#include "Core/Actions/FlowControl/CommentAction.h"
#include "Core/Actions/FlowControl/DelayAction.h"
#include "Core/Actions/FlowControl/ExitActionListAction.h"
#include "Core/Actions/FlowControl/ExitLoopAction.h"
#include "Core/Actions/FlowControl/ForLoopAction.h"
#include "Core/Actions/FlowControl/GroupAction.h"
#include "Core/Actions/FlowControl/ParallelActionGroupAction.h"
#include "Core/Actions/FlowControl/RunActionListAction.h"
#include "Core/Actions/FlowControl/SwitchCaseActions.h"
#include "Core/Actions/FlowControl/TryExceptFinallyActions.h"
#include "Core/Actions/FlowControl/WhileAction.h"
#include "Core/Actions/Service.h"

namespace Lumra {

void FlowControl::RegisterTypes() {
  static const struct {
    const TClassInfo& ActionClass;
    StringView Picture;
    StringView Category = u"Flow Control";
  } types[] = {
      {ClassInfoOf<TCommentAction>(), u"HCOMMENT", u"Misc"},
      {ClassInfoOf<TGroupAction>(), u"HACTION_GROUP"},
      {ClassInfoOf<TKWParallelGroupAction>(), u"PARALLELACTIONGROUP"},
      {ClassInfoOf<TWhileAction>(), u"HWHILE"},
      {ClassInfoOf<TExitLoopAction>(), u"HEXITLOOP"},
      {ClassInfoOf<TRunActionListAction>(), u"RUNACTIONLIST"},
      {ClassInfoOf<TKWExitActionListAction>(), u"EXITACTIONLIST"},
      {ClassInfoOf<TKWStopBuildAction>(), u"STOPBUILDACTION"},
      {ClassInfoOf<TKWTryAction>(), u"TRYACTION"},
      {ClassInfoOf<TKWExceptAction>(), u"CATCHACTION"},
      {ClassInfoOf<TKWFinallyAction>(), u"FINALLYACTION"},
      {ClassInfoOf<TKWEndBlockAction>(), u"ENDACTION"},
      {ClassInfoOf<TKWRaiseExceptionAction>(), u"STOPBUILDACTION"},
      {ClassInfoOf<TKWIfThenAction>(), u"IFTHENACTION"},
      {ClassInfoOf<TKWElseAction>(), u"ELSEACTION"},
      {ClassInfoOf<TKWIfPrevFailedAction>(), u"PREVFAILEDACTION"},
      {ClassInfoOf<TKWSwitchAction>(), u"SWITCHACTION"},
      {ClassInfoOf<TKWCaseAction>(), u"CASEACTION"},
      {ClassInfoOf<TKWDelayAction>(), u"DELAYACTION"},
      {ClassInfoOf<TKWForLoop>(), u"FORLOOPACTION"},
  };
  for (const auto& type : types) {
    ActionService().RegisterAction(String(type.Category), type.ActionClass, String(type.Picture));
  }
}

}  // namespace Lumra
