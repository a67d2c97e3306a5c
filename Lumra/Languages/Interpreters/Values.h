#pragma once

#include <map>

#include "Lumra/Base/Variant.h"

namespace Lumra {

/// Values on their way to a script in another process and back, for which Data/ScriptHost.py and
/// PowerShellHost.cs have the same. The objects of the program stay here, and the script knows them
/// by their numbers.
class TSharedValues {
 public:
  std::string Pack(const Variant& value);
  /// Exception when the bytes make no value.
  Variant Unpack(std::string_view bytes) const;
  /// Exception if the script has none with the number.
  Ref<IDispatch> GetObject(int64_t number) const;
  /// The script no longer has the object.
  void Forget(int64_t number) { FObjects.erase(number); }

 private:
  void Pack(const Variant& value, std::string& bytes);
  Variant TakeValue(std::string_view& bytes) const;

  std::map<int64_t, Ref<IDispatch>> FObjects;
};

}  // namespace Lumra
