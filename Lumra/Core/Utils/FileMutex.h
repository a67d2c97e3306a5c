#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

/// Lets one thread of one process of the machine at a time work on a file. A thread that has the
/// lock of a path can take it again through another object. Each spelling of a path is another
/// lock.
class TFileMutex {
 public:
  TFileMutex() = default;
  TFileMutex(const TFileMutex&) = delete;
  ~TFileMutex() { Release(); }

  /// Exception when the time is over.
  void Acquire(StringView fileName);
  void Release();

  int TimeOut = 40000;  // in milliseconds

 private:
  String FName;  // of the lock; empty while there is none
};

}  // namespace Lumra
