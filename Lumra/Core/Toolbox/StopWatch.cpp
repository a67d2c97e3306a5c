#include "Lumra/Core/Toolbox/StopWatch.h"

namespace Lumra {

uint64_t TAccumilativeStopWatch::GetAccumilativeElapsedMilliseconds() const {
  return std::chrono::duration_cast<std::chrono::milliseconds>(FElapsed).count();
}

void TAccumilativeStopWatch::Start() { FStart = TClock::now(); }

void TAccumilativeStopWatch::Stop() {
  if (!FStart) return;
  FElapsed += TClock::now() - *FStart;
  FStart.reset();
  ++FSectionsCounted;
}

void TAccumilativeStopWatch::Reset() {
  FElapsed = {};
  FSectionsCounted = 0;
}

namespace {

class TDummyAccumilativeStopWatch : public TAccumilativeStopWatch {
 public:
  uint64_t GetAccumilativeElapsedMilliseconds() const override { return 0; }
  void Start() override {}
  void Stop() override {}
  void Reset() override {}
};

}  // namespace

TAccumilativeStopWatch& TLumraDebug::GetAccumilativeTimer(StringView) {
  static TAccumilativeStopWatch& dummy = *new TDummyAccumilativeStopWatch;
  return dummy;
}

TLumraDebug& LMDebug() {
  static TLumraDebug& debug = *new TLumraDebug;
  return debug;
}

}  // namespace Lumra
