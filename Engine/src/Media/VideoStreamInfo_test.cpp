#include "Media/VideoStreamInfo.h"

#include <gtest/gtest.h>

#include "Media/KeyframeIndex.h"

namespace zadaradud::media {
namespace {

std::vector<Sample> KeyFramesAt(std::initializer_list<std::int64_t> times) {
  std::vector<Sample> samples;
  for (const std::int64_t time : times) samples.push_back({.pts = time, .keyFrame = true});
  return samples;
}

TEST(Rational, ReducesRoundsAndRefusesWhatOverflows) {
  EXPECT_EQ(MakeRational(6, -4), (Rational{-3, 2}));
  EXPECT_EQ(MakeRational(0, 5), (Rational{0, 1}));
  EXPECT_EQ(MakeRational(INT64_MIN, -1), Rational());
  std::int64_t result = 0;
  EXPECT_TRUE(RescaleRound(-5, 1, 2, &result) && result == -3);
  EXPECT_TRUE(RescaleRound(INT64_MAX, 4, 4, &result) && result == INT64_MAX);
  EXPECT_FALSE(RescaleRound(INT64_MAX / 2, 4, 1, &result));
  EXPECT_FALSE(RescaleRound(1, 1, 0, &result));
}

TEST(DisplayMatrix, IsClassifiedInProportionToItsLastEntry) {
  EXPECT_EQ(ClassifyDisplayMatrix({0, 0x10000, 0, -0x10000, 0, 0, 5, 7, 0x40000000}), Orientation::kRotate90);
  EXPECT_EQ(ClassifyDisplayMatrix({-0x8000, 0, 0, 0, 0x8000, 0, 0, 0, 0x20000000}), Orientation::kMirrorHorizontal);
  EXPECT_EQ(ClassifyDisplayMatrix({0x8000, 0, 0, 0, 0x8000, 0, 0, 0, 0x40000000}), std::nullopt);
}

TEST(ReorderDepth, CountsWhatIsDecodedEarlierAndShownLater) {
  EXPECT_EQ(ReorderDepth(KeyFramesAt({0, 1, 1, 2})), 0u);
  EXPECT_EQ(ReorderDepth(KeyFramesAt({0, 3, 1, 2})), 1u);
  EXPECT_EQ(ReorderDepth(KeyFramesAt({0, 4, 2, 2, 1, 3})), 3u);
}

TEST(KeyframeIndex, FindsTheLatestThatIsNotLateAlsoOutOfOrder) {
  const auto found = [](const std::vector<Sample>& samples, std::int64_t time) {
    KeyframeIndex index;
    index.build(samples);
    return index.findAtOrBefore(samples, time);
  };
  EXPECT_EQ(found(KeyFramesAt({0, 1000, 2000}), 1000), 1u);
  EXPECT_EQ(found(KeyFramesAt({0, 1000, 2000}), -5), 0u);
  EXPECT_EQ(found(KeyFramesAt({2000, 1000, 1000, 0}), 1500), 2u);
  EXPECT_EQ(found({Sample()}, 0), std::nullopt);
}

}  // namespace
}  // namespace zadaradud::media
