#pragma once

#include <unistd.h>

#include <chrono>
#include <csignal>
#include <ctime>
#include <functional>
#include <iostream>
#include <optional>
#include <random>
#include <string>
#include <vector>

namespace Lumra {

/// What a trial does at random. 0 stands for the simplest choice, so that a trial becomes smaller
/// when choices are left out or lowered.
class TChoices {
 public:
  /// Without a seed, all of them are the simplest.
  explicit TChoices(uint64_t seed) {
    if (seed) FRandom.emplace(seed);
  }
  /// Those of an earlier trial, and the simplest ones from then on.
  explicit TChoices(const std::vector<uint32_t>& made) : FMade(made) {}

  uint32_t Below(uint32_t limit) {
    if (FNext == FMade.size()) FMade.push_back(FRandom ? uint32_t((*FRandom)()) : 0);
    return FMade[FNext++] %= limit;
  }
  bool OneIn(uint32_t count) { return Below(count) == count - 1; }
  template <class T> const auto& Of(const T& all) { return all[Below(uint32_t(std::size(all)))]; }
  std::vector<uint32_t> GetMade() const { return {FMade.begin(), FMade.begin() + FNext}; }

  /// First and last choice for each thing in a row, which can be left out.
  using TSpan = std::pair<size_t, size_t>;
  const std::vector<TSpan>& GetSpans() const { return FSpans; }

 private:
  friend class TRow;

  std::optional<std::mt19937_64> FRandom;
  std::vector<uint32_t> FMade;
  size_t FNext = 0;
  std::vector<TSpan> FSpans;
};

/// Some things one after the other: "for (TRow row(choices, 3); row.HasMore();)". There are as many
/// as usual on average.
class TRow {
 public:
  TRow(TChoices& choices, uint32_t usual)
      : FChoices(choices), FUsual(usual), FStart(choices.FNext) {}
  bool HasMore() {
    if (FChoices.FNext > FStart) FChoices.FSpans.emplace_back(FStart, FChoices.FNext);
    FStart = FChoices.FNext;
    return FChoices.Below(FUsual + 1) > 0;
  }

 private:
  TChoices& FChoices;
  const uint32_t FUsual;
  size_t FStart;
};

/// Gives what is wrong, or nothing.
using TTrial = std::function<std::string(TChoices&)>;

/// What is wrong with the smallest trial that still has a fault.
inline std::string FindSmallest(const TTrial& trial, std::vector<uint32_t> made) {
  std::string fault;
  std::vector<TChoices::TSpan> spans;
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
  const auto attempt = [&](const std::vector<uint32_t>& fewer) {
    if (std::chrono::steady_clock::now() > end) return false;
    TChoices choices(fewer);
    const std::string found = trial(choices);
    if (found.empty()) return false;
    fault = found;
    made = choices.GetMade();
    spans = choices.GetSpans();
    return true;
  };
  const auto withoutSpans = [&](size_t first, size_t last) {
    auto fewer = made;
    fewer.erase(fewer.begin() + spans[first].first, fewer.begin() + spans[last].second);
    return attempt(fewer);
  };
  const auto withLower = [&](size_t i, uint32_t lower) {
    if (i >= made.size() || lower >= made[i]) return false;
    auto simpler = made;
    simpler[i] = lower;
    return attempt(simpler);
  };
  attempt(made);
  for (bool isSmaller = true; std::exchange(isSmaller, false);) {
    // Those that hold others come behind them. Of a long row, many go at once.
    for (size_t count = (spans.size() + 1) / 2; count > 0; count /= 2) {
      for (size_t end = spans.size(); end >= count; end -= std::min(end, count)) {
        if (end <= spans.size() && withoutSpans(end - count, end - 1)) isSmaller = true;
      }
    }
    for (size_t i = 0; i < made.size(); ++i) {
      if (withLower(i, 0) || withLower(i, made[i] / 2) || withLower(i, made[i] - 1))
        isSmaller = true;
    }
  }
  return fault;
}

/// The seed under way, for a trial that ends the program or never ends.
inline std::string SeedUnderWay;

inline void TellSeedAndDie(int signal) {
  (void)!write(STDOUT_FILENO, SeedUnderWay.data(), SeedUnderWay.size());
  std::signal(signal, SIG_DFL);
  std::raise(signal);
}

/// Some trials that are always the same; with "--seconds N" new ones for so long, with "--seed N"
/// that one again, with both that one and those after it. Gives the exit status.
inline int RunTrials(int count, char** arguments, uint64_t usual, const TTrial& trial) {
  std::optional<uint64_t> seed;
  long seconds = 0;
  for (int i = 1; i + 1 < count; ++i) {
    if (arguments[i] == std::string("--seed")) seed = std::stoull(arguments[i + 1]);
    if (arguments[i] == std::string("--seconds")) seconds = std::stol(arguments[i + 1]);
  }
  const uint64_t first = seed ? *seed : seconds ? uint64_t(std::time(nullptr)) << 24 : 0;
  const time_t end = std::time(nullptr) + seconds;
  for (const int signal : {SIGABRT, SIGSEGV, SIGALRM}) std::signal(signal, TellSeedAndDie);
  bool hasFailed = false;
  for (uint64_t i = 0; seconds ? std::time(nullptr) < end : i <= (seed ? 0 : usual); ++i) {
    SeedUnderWay = "--seed " + std::to_string(first + i) + ": no end, or a sudden one\n";
    alarm(60);
    TChoices choices(first + i);
    if (trial(choices).empty()) continue;
    hasFailed = true;
    std::cout << "--seed " << first + i << ": " << FindSmallest(trial, choices.GetMade())
              << std::endl;
  }
  return hasFailed;
}

}  // namespace Lumra
