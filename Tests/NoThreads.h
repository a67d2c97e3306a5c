#pragma once

#include <pthread.h>

namespace Lumra {

/// While it lives, no thread of the usual size can start, as when the user has too many.
class TNoThreads {
 public:
  TNoThreads() {
    pthread_getattr_default_np(&FFormer);
    pthread_attr_t huge = FFormer;
    pthread_attr_setstacksize(&huge, size_t(1) << 50);
    pthread_setattr_default_np(&huge);
  }
  TNoThreads(const TNoThreads&) = delete;
  ~TNoThreads() { pthread_setattr_default_np(&FFormer); }

 private:
  pthread_attr_t FFormer;
};

}  // namespace Lumra
