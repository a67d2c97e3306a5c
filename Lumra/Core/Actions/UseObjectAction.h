#pragma once

#include "Lumra/Core/Actions/Action.h"
#include "Lumra/Core/ProjectObjects/InUse.h"

namespace Lumra {

/// The base of actions that work on an object which another action defines.
template <class I> class TKWUseObjectAction : public TKWAction {
 protected:
  /// Runs the operation on the object of the name, which no other action can use meanwhile.
  template <class F>
  bool UseObject(const String& kind, const String& name, StringView category, F operation) {
    if (name.empty()) throw EFailAction(kind + u" name is not set");
    const TObjectInUse<I> object(GetProjectObjectService(), name, category);
    if (!object) throw EFailAction(kind + u" object not found: " + name);
    try {
      return operation(**object);
    } catch (const EFailAction&) {
      throw;
    } catch (const Exception& error) {
      throw EFailAction(ExplainFailure(error.GetMessage()));
    }
  }
  /// Gives the last line of the log for what an operation has thrown, and may log one before it.
  virtual String ExplainFailure(const String& message) = 0;
};

}  // namespace Lumra
