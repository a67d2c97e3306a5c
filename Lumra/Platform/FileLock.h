#pragma once

#include <memory>

#include "Lumra/Base/Text.h"

namespace Lumra {

/// A file that tells by a lock on it, wherever the folder is seen from, that something beside it is
/// in use. It is removed at the end; one that a killed process has left behind locks nobody out.
class TFileLock {
 public:
  /// None while another has it. EOSError when there can be no such file.
  static std::unique_ptr<TFileLock> Take(StringView fileName);

  TFileLock(StringView fileName, int descriptor) : FFileName(fileName), FDescriptor(descriptor) {}
  TFileLock(const TFileLock&) = delete;
  ~TFileLock();

 private:
  const String FFileName;
  const int FDescriptor;
};

}  // namespace Lumra
