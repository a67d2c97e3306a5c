#include "Core/Actions/FlowControl/FlowControlBase.h"

#include "Core/Actions/Service.h"

namespace Lumra {

void TKWFlowControlAction::Describe(TDescription<TKWFlowControlAction, TKWAction>& info) {
  info.Answers =
      TActionFace{.HiddenProperties = {u"MaxRetryAttempts", u"RetryCount", u"RetryPauseInterval"}};
}

}  // namespace Lumra
