#pragma once

#include "Lumra/Base/DateTime.h"

namespace Lumra {

/// The local time of all that a build tells. While there is one of these, it only goes on, whoever
/// sets the clock, and summer time neither begins nor ends: else a step would seem to take an hour
/// too much, or no time at all.
class TBuildClock {
 public:
  TBuildClock();
  TBuildClock(const TBuildClock&) = delete;
  ~TBuildClock();

  static TDateTime Now();
};

}  // namespace Lumra
