#include "Runtime/Camera/GlobalCameraPath.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <nlohmann/json.hpp>

namespace zadaradud {
namespace {

using nlohmann::json;
using ::testing::ElementsAre;

std::vector<GlobalCameraPath> Paths(const char* paths) {
  return ParseGlobalCameraPaths({{"paths", json::parse(paths)}});
}

std::vector<float> Timestamps(const char* path) {
  std::vector<float> timestamps;
  for (const GlobalCameraPath& each : Paths(path))
    for (const GlobalCameraKey& key : each.keys) timestamps.push_back(key.timestamp);
  return timestamps;
}

TEST(GlobalCameraPath, KeysKeepTheirOrderAndUnusableOnesAreLeftOut) {
  EXPECT_THAT(Timestamps(R"([{"duration": 4, "transforms": [{}, {}, {"disabled": "true"}]}])"), ElementsAre(0, 2, 4));
  EXPECT_THAT(Timestamps(R"([{"duration": 4, "transforms": [{"timestamp": 1}, {"timestamp": 1}, {"timestamp": 2}]}])"),
              ElementsAre(1, 2));
  EXPECT_THAT(Timestamps(R"([{"duration": 4, "transforms":
                  [{"eye": [1, 2]}, {"zoom": 0}, {"eye": "1 2 3"}, {"disabled": true}, 5]}])"),
              ElementsAre(2));
  EXPECT_TRUE(Paths(R"([{"duration": 0, "transforms": [{}]}, {"duration": 1}, {"duration": 1, "transforms": []},
                        {"duration": 1, "transforms": [{}], "disabled": true}, 7])")
                  .empty());
}

TEST(GlobalCameraPath, TheCameraGlidesFromKeyToKeyAndFadesBetweenPaths) {
  GlobalCameraPlayback playback(Paths(R"([{"duration": 8, "transforms": [{}, {"eye": [10, 0, 0], "zoom": 3}]},
                                          {"duration": 1, "transforms": [{"eye": [5, 0, 0]}]}])"));
  EXPECT_EQ(playback.FadeAlpha(), 1);
  for (const double nothing : {0.0, -1.0, double{INFINITY}, double{NAN}}) playback.Advance(nothing);
  EXPECT_EQ(playback.Sample().eye.x(), 0);
  playback.Advance(0.25);
  EXPECT_EQ(playback.FadeAlpha(), 0.5);
  playback.Advance(1.75);
  EXPECT_EQ(playback.Sample().eye.x(), 2.03125);
  EXPECT_EQ(playback.FadeAlpha(), 0);
  playback.Advance(2);
  EXPECT_EQ(playback.Sample().eye.x(), 5);
  EXPECT_EQ(playback.Sample().zoom, 2);
  playback.Advance(4.5);
  EXPECT_EQ(playback.Sample().eye.x(), 5);
  EXPECT_EQ(playback.Sample().zoom, 1);
  playback.Advance(1.5);
  EXPECT_EQ(playback.Sample().eye.x(), 0);
}

TEST(GlobalCameraPath, ThePoseDependsOnTheTimeAndNotOnTheFrames) {
  // A circle with a key every 20 ms, which slow frames jump over.
  json keys;
  for (int i = 0; i <= 500; ++i) keys.push_back({{"eye", {100 * std::cos(i * 0.01), 100 * std::sin(i * 0.01), 0}}});
  const auto paths = ParseGlobalCameraPaths({{"paths", {{{"duration", 10}, {"transforms", keys}}}}});
  for (const int rate : {144, 30, 4}) {
    GlobalCameraPlayback playback(paths);
    for (int second = 1; second < 10; ++second) {
      for (int frame = 0; frame < rate; ++frame) playback.Advance(1.0 / rate);
      const Vector3d eye = playback.Sample().eye;
      EXPECT_NEAR(eye.x(), 100 * std::cos(second * 0.5), 1e-3) << rate;
      EXPECT_NEAR(eye.y(), 100 * std::sin(second * 0.5), 1e-3) << rate;
    }
  }
}

}  // namespace
}  // namespace zadaradud
