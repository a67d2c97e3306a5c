#include <gtest/gtest.h>

#include <thread>

#include "Lumra/Core/Toolbox/StopWatch.h"

namespace Lumra {
namespace {

TEST(StopWatch, AddsUpTimedSections) {
  const auto run = [](TAccumilativeStopWatch& watch) {
    for (int i = 0; i < 2; ++i) {
      watch.Start();
      std::this_thread::sleep_for(std::chrono::milliseconds(3));
      watch.Stop();
      watch.Stop();
    }
    return watch.GetAccumilativeElapsedMilliseconds();
  };
  TAccumilativeStopWatch watch;
  EXPECT_GE(run(watch), 6);
  EXPECT_EQ(watch.GetSectionsCounted(), 2);
  watch.Reset();
  EXPECT_EQ(watch.GetAccumilativeElapsedMilliseconds(), 0);

  TAccumilativeStopWatch& dummy = LMDebug().GetAccumilativeTimer(u"load");
  EXPECT_EQ(run(dummy), 0);
  EXPECT_EQ(&LMDebug().GetAccumilativeTimer(u"save"), &dummy);
}

}  // namespace
}  // namespace Lumra
