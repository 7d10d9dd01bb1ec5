// What a wallpaper's frames, presents and videos have done, for whoever looks for the cause of a stutter.
//
// One block per wallpaper. Its frame timer, render side, present feedback and video textures write into it from their
// own threads, and only while the switch of the whole process is on; anyone may read at any time.
#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>

namespace zadaradud {

class RendererCounters {
 public:
  // Counters grow; gauges, marked so, are overwritten. The gaps stay 0.
  enum Index : std::size_t {
    timerTicks = 0,
    timerFramesPosted = 1,
    timerTicksSkipped = 2,  // a frame was still outstanding, or there was nobody to draw one
    frameCommands = 3,
    frameCommandsIgnored = 4,  // a failure is held
    frameFailures = 6,
    framesCommitted = 7,
    framesDrawn = 9,
    framesUnchanged = 10,
    presentsTimed = 11,
    presentsUntimed = 12,
    presentsOnCadence = 13,
    presentsOneLate = 14,
    presentsTwoLate = 15,
    pauseReasons = 16,         // gauge, bits: 1 timer stopped, 2 failure held or no renderer, 4 no scene
    timerIntervalMicros = 17,  // gauge
    frameDemandMicros = 18,    // gauge
    refreshPeriodMicros = 19,  // gauge
    videoFramesAdvanced = 20,
    videoFramesRepeated = 21,
    videoFramesSkipped = 22,
    videoLastFrameNumber = 23,     // gauge
    videoComputeConversions = 24,  // gauge
    videoTextureUpdates = 25,      // gauge
    videoSources = 28,             // gauge
    videoSingleSourceStat = 29,    // gauge
    videoFramesQueued = 30,
    videoSourceRestarts = 31,
    kCount = 32,
  };

  static inline std::atomic<bool> s_enabled{false};

  void Add(Index index, std::uint64_t amount = 1) {
    if (s_enabled.load(std::memory_order_relaxed)) values_[index].fetch_add(amount, std::memory_order_relaxed);
  }
  void Set(Index index, std::uint64_t value) {
    if (s_enabled.load(std::memory_order_relaxed)) values_[index].store(value, std::memory_order_relaxed);
  }
  std::uint64_t Get(std::size_t index) const { return values_[index].load(std::memory_order_relaxed); }

 private:
  std::array<std::atomic<std::uint64_t>, kCount> values_{};
};

}  // namespace zadaradud
