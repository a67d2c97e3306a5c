#pragma once

#include <sys/resource.h>

#include <csignal>

namespace Lumra {

/// While it lives, no file of this process grows beyond the size, as on a full disk.
class TFullDisk {
 public:
  explicit TFullDisk(rlim_t largestFile) {
    std::signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &FFormer);
    const rlimit small = {largestFile, FFormer.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
  }
  TFullDisk(const TFullDisk&) = delete;
  ~TFullDisk() { setrlimit(RLIMIT_FSIZE, &FFormer); }

 private:
  rlimit FFormer;
};

}  // namespace Lumra
