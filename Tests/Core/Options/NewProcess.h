#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <functional>

namespace Lumra {

/// For what a process finds out only once. The new one comes here by running the test anew.
inline void ExpectInNewProcess(const std::function<bool()>& check) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(_exit(check() ? 0 : 1), testing::ExitedWithCode(0), "");
}

}  // namespace Lumra
