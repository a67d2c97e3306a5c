#pragma once

#include <memory>

#include "Lumra/Base/Text.h"

namespace Lumra {

/// A name that only one process of the machine has at a time, whoever runs it. It falls free when
/// its owner ends, however that happens.
class TMachineLock {
 public:
  /// None while another has the name.
  static std::unique_ptr<TMachineLock> Take(StringView name);

  explicit TMachineLock(int socket) : FSocket(socket) {}
  TMachineLock(const TMachineLock&) = delete;
  ~TMachineLock();

 private:
  const int FSocket;
};

}  // namespace Lumra
