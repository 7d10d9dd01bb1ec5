// What the scripts of a scene may cost, and what they did cost.
#pragma once

#include <bitset>
#include <cstddef>
#include <cstdint>
#include <functional>

namespace zadaradud {

struct ScriptLimits {
  double callBudgetMs = 50;
  double startBudgetMs = 250;                  // for a script's top level, and for the "init" of a layer's script
  double loadingAllowanceMs = 5000;            // on top of a call's budget, for the files and shaders of what it makes
  std::int32_t interruptsBeforeSwitchOff = 3;  // in a row
  std::int64_t memoryBytes = 64 << 20;
  std::uint64_t stackBytes = 2 << 20;

  // What scripts make outside their own memory.
  std::size_t madeLayers = 10'000;
  std::size_t targetBytes = std::size_t{2} << 30;  // of the pictures that effects work on
  std::size_t modelBytes = 256 << 20;
  std::size_t textBytes = 1 << 20;  // of all layers together; each becomes a few hundred bytes of glyphs and vertices

  std::uint64_t errorTextBytes = 1024;
  std::int32_t fullReportsPerSource = 5;  // then only summaries
  double reportIntervalSeconds = 10;      // between two summaries

  // In place of the steady clock: for deadlines, and for the pace of summaries.
  std::function<std::int64_t()> nanosecondClock;
  std::function<double()> secondsClock;

  std::int64_t NowNanoseconds() const;
  double LogSeconds() const;
};

struct ScriptStartupMetrics {
  double rewriteMs = 0;
  double libraryMs = 0;
  double wrapMs = 0;
  double compileMs = 0;
  std::uint64_t librariesReady = 0;
  std::uint64_t compiles = 0;
};

struct ScriptCallCounts {
  std::uint64_t calls = 0;  // of the library's entry points
  std::uint64_t nativeCalls = 0;
  std::uint64_t skippedEvaluations = 0;
  std::bitset<128> nativesCalled;  // by their places in the table
};

// Each thread counts for itself.
inline constinit thread_local ScriptStartupMetrics g_startup_metrics;
inline constinit thread_local ScriptCallCounts g_call_counts;

}  // namespace zadaradud
