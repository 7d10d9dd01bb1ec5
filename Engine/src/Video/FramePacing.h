// How the pictures of a playing clip follow one another.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace zadaradud::video {

// Measures the shortest interval between two pictures; none is measured across a loop or a seek.
class VideoFramePacingEstimator {
 public:
  void Reset(double metadataPeriod);
  void Observe(double seconds, std::uint64_t loop, std::uint64_t generation);
  // The shorter of what was measured and what the container states; 0 until enough was measured.
  double PeriodSeconds() const;

  double shortestInterval() const { return shortestInterval_; }
  std::uint64_t intervals() const { return intervals_; }

 private:
  struct Picture {
    double seconds;
    std::uint64_t loop, generation;
  };

  double metadataPeriod_ = 0, shortestInterval_ = 0;
  std::uint64_t intervals_ = 0;
  std::optional<Picture> last_;
};

struct FrameSelection {
  bool isNew = false, repeated = false;
  std::uint64_t skipped = 0;
  bool operator==(const FrameSelection&) const = default;
};

// Tells a renderer whether the picture on offer is new, and how many it never saw. Serial 0 is no picture.
class VideoFrameSelectionTracker {
 public:
  FrameSelection Observe(std::uint64_t serial);
  void Reset() { lastSerial_ = 0; }

 private:
  std::uint64_t lastSerial_ = 0;
};

struct FrameRateRatio {
  std::int64_t num = 0, den = 0;  // pictures, seconds
};

// 0 when none of the rates is usable.
double ShortestMetadataPeriodSeconds(std::span<const FrameRateRatio> rates);

}  // namespace zadaradud::video
