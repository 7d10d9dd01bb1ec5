#include "Video/VideoDecodePump.h"

#include <gtest/gtest.h>

#include "Video/FramePacing.h"

namespace zadaradud::video {
namespace {

using enum VideoDecodeStatus;

// Has one packet, which its decoder never takes.
struct StuckSource : VideoDecodeSource {
  VideoDecodeStatus ReadPacket(std::string*) override { return kDecodeOk; }
  VideoDecodeStatus SendPacket(std::string*) override {
    ++offers;
    return kDecodeAgain;
  }
  void ReleasePacket() override { ++releases; }
  VideoDecodeStatus SendDrainRequest(std::string*) override { return kDecodeOk; }
  VideoDecodeStatus ReceiveFrame(std::string*) override { return kDecodeAgain; }
  bool RestartAtStreamStart(std::string*) override { return true; }
  bool IsCancelled() const override { return false; }

  int offers = 0, releases = 0;
};

TEST(VideoDecodePump, GivesUpForGoodWhenNothingMoves) {
  StuckSource source;
  VideoDecodePump pump(source, 5);
  std::string error;
  EXPECT_EQ(pump.NextFrame(&error), VideoDecodeResult::kDecodeFailed);
  EXPECT_EQ(error, "video decoder made no progress within its budget");
  pump.ResetForSeek(0);
  EXPECT_EQ(pump.NextFrame(nullptr), VideoDecodeResult::kDecodeFailed);
  EXPECT_EQ(std::pair(source.offers, source.releases), std::pair(5, 1));
}

TEST(FramePacing, NeedsEightIntervalsAndMeasuresNoneAcrossASeek) {
  VideoFramePacingEstimator pacing;
  pacing.Reset(1);
  for (int i = 0; i < 8; ++i) pacing.Observe(i * 0.5, 0, 0);
  pacing.Observe(3.625, 0, 1);
  EXPECT_EQ(pacing.PeriodSeconds(), 0);
  pacing.Observe(3.875, 0, 1);
  EXPECT_EQ(pacing.PeriodSeconds(), 0.25);
  const FrameRateRatio rates[] = {{0, 1}, {25, 1}, {100, 2}, {5, -1}};
  EXPECT_EQ(ShortestMetadataPeriodSeconds(rates), 0.02);
}

TEST(FramePacing, TellsNewRepeatedAndSkippedPictures) {
  VideoFrameSelectionTracker tracker;
  const std::pair<std::uint64_t, FrameSelection> steps[] = {
      {2, {true, false, 1}}, {0, {}}, {2, {false, true, 0}}, {5, {true, false, 2}}, {3, {true, false, 0}}};
  for (const auto& [serial, selection] : steps) EXPECT_EQ(tracker.Observe(serial), selection) << serial;
}

}  // namespace
}  // namespace zadaradud::video
