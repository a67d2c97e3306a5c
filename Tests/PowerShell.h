#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

/// Leaves out a test on machines without PowerShell.
#define REQUIRE_POWERSHELL()                                                                     \
  if (std::system("command -v pwsh >/dev/null") != 0) GTEST_SKIP() << "There is no pwsh in the " \
                                                                      "PATH"
