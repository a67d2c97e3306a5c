#include "Lumra/Core/Messaging/BuildClock.h"

#include <time.h>

#include <atomic>

namespace Lumra {

static std::atomic<int> Builds = 0;
static std::atomic<double> Start = 0;  // when this machine would have started, by the local time

/// Since the machine has started, asleep or not.
static double GetDays() {
  timespec time;
  clock_gettime(CLOCK_BOOTTIME, &time);
  return (double(time.tv_sec) + double(time.tv_nsec) / 1e9) / 86400;
}

TBuildClock::TBuildClock() {
  if (Builds == 0) Start = Lumra::Now().Value - GetDays();
  ++Builds;
}

TBuildClock::~TBuildClock() { --Builds; }

TDateTime TBuildClock::Now() { return Builds > 0 ? TDateTime{Start + GetDays()} : Lumra::Now(); }

}  // namespace Lumra
