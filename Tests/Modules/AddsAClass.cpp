// A native package: it adds a class to the system that loads it.
#include "Tests/Base/Actions.h"

namespace Lumra {

class TModuleAction : public TAction {
 public:
  static void Describe(TDescription<TModuleAction, TAction>& info) {
    info.SerializeName = u"action.module";
    info.Published(u"Mode", &TModuleAction::FMode);
  }
  const TClassInfo& GetClassInfo() const override { return ClassInfoOf<TModuleAction>(); }

  Ref<IAction> GetChild(int) const override { throw EConvertError(u"thrown by the module"); }

 private:
  TWaitMode FMode = TWaitMode::wmProcess;
};

extern "C" const TClassInfo* GetModuleClass() { return &ClassInfoOf<TModuleAction>(); }

}  // namespace Lumra
