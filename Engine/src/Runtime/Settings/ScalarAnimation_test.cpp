#include "Runtime/Settings/ScalarAnimation.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <nlohmann/json.hpp>
#include <random>

namespace zadaradud {
namespace {

using nlohmann::json;
using ::testing::ElementsAre;
using Mode = ScalarAnimationMode;

ScalarAnimation Line(Mode mode, double length = 0) {
  return {.baseValue = -1, .fps = 1, .length = length, .mode = mode, .keyframes = {{5, 50}, {10, 100}}};
}

TEST(ScalarAnimation, IsPlayedOnceAgainOrBackwards) {
  const struct {
    ScalarAnimation curve;
    double seconds;
    float value;
  } cases[] = {
      {Line(Mode::Single), 7.5, 75},
      {Line(Mode::Single), 4, -1},
      {Line(Mode::Single), 12, 100},
      {Line(Mode::Single), -1, -1},
      {Line(Mode::Single), std::nan(""), -1},
      {Line(Mode::Loop, 20), 4, 50},
      {Line(Mode::Loop, 20), 15, 100},
      {Line(Mode::Loop, 20), 26, 60},
      {Line(Mode::Loop), 16, 60},  // without a length up to the last keyframe
      {Line(Mode::Mirror), 14, 60},
      {Line(Mode::Mirror), 26, 60},
      {{.baseValue = -1, .fps = 0, .keyframes = {{0, 50}}}, 1, -1},
      {{.baseValue = -1, .fps = 1}, 1, -1},
      {{.baseValue = -1, .fps = 1, .mode = Mode::Loop, .keyframes = {{0, 50}}}, 1, 50},
      {{.fps = 1, .keyframes = {{0, 1}, {5, 2}, {5, 3}, {9, 4}}}, 5, 3},
  };
  for (const auto& [curve, seconds, value] : cases)
    EXPECT_FLOAT_EQ(curve.Evaluate(seconds), value) << "mode " << int(curve.mode) << " at " << seconds;
}

// The curve between two keyframes, point by point from its definition, read at a fraction of the way.
double PlottedValue(const ScalarAnimationKeyframe& a, const ScalarAnimationKeyframe& b, double fraction) {
  const double span = b.frame - a.frame, rise = double(b.value) - a.value;
  const double x1 = a.front.enabled ? std::clamp(a.front.x / span, 0.0, 1.0) : 1.0 / 3;
  const double y1 = a.front.enabled ? a.value + a.front.y : a.value + rise / 3;
  const double x2 = b.back.enabled ? std::clamp(1 + b.back.x / span, x1, 1.0) : 2.0 / 3;
  const double y2 = b.back.enabled ? b.value + b.back.y : a.value + rise * 2 / 3;

  const auto mix = [](double from, double to, double t) { return from + (to - from) * t; };
  const auto point = [&](double p0, double p1, double p2, double p3, double t) {
    const double q0 = mix(p0, p1, t), q1 = mix(p1, p2, t), q2 = mix(p2, p3, t);
    return mix(mix(q0, q1, t), mix(q1, q2, t), t);
  };
  constexpr int steps = 20'000;
  double lastX = 0, lastY = a.value;
  for (int i = 1; i <= steps; ++i) {
    const double t = double(i) / steps;
    const double x = point(0, x1, x2, 1, t), y = point(a.value, y1, y2, b.value, t);
    if (x >= fraction) return x > lastX ? mix(lastY, y, (fraction - lastX) / (x - lastX)) : y;
    lastX = x, lastY = y;
  }
  return b.value;
}

TEST(ScalarAnimation, HandlesBendItAsTheyArePlotted) {
  std::mt19937 engine(7);
  const auto number = [&](double low, double high) { return std::uniform_real_distribution(low, high)(engine); };
  const auto handle = [&](double direction) {
    return ScalarAnimationKeyframe::Handle{direction * number(-5, 40), number(-20, 20), number(0, 1) < 0.7};
  };
  for (int curves = 0; curves < 60; ++curves) {
    ScalarAnimation curve{.fps = 24};
    for (double frame = 0; curve.keyframes.size() < 4; frame += number(2, 30))
      curve.keyframes.push_back({frame, float(number(-10, 10)), handle(-1), handle(1)});

    for (std::size_t i = 0; i + 1 < curve.keyframes.size(); ++i) {
      const ScalarAnimationKeyframe &a = curve.keyframes[i], &b = curve.keyframes[i + 1];
      for (int points = 0; points < 12; ++points) {
        const double fraction = number(0.01, 0.99);
        const double seconds = (a.frame + fraction * (b.frame - a.frame)) / curve.fps;
        // Where a curve is as good as vertical its value depends on the last digit of the time.
        const double near = 1e-5,
                     slack = 1e-3 + std::abs(PlottedValue(a, b, fraction + near) - PlottedValue(a, b, fraction - near));
        EXPECT_NEAR(curve.Evaluate(seconds), PlottedValue(a, b, fraction), slack)
            << "curve " << curves << ", segment " << i << " at " << fraction;
      }
    }
  }
}

std::vector<std::string> NamesOf(const std::vector<ScalarAnimationEvent>& events) {
  std::vector<std::string> names;
  for (const ScalarAnimationEvent& event : events) names.push_back(event.name);
  return names;
}

TEST(ScalarAnimationPlayback, PassesEachEventOnce) {
  const std::vector<ScalarAnimationEvent> events = {{0, "start"}, {3, ""}, {8, "eight"}, {9, "nine"}, {10, "end"}};
  const struct {
    Mode mode;
    double frame;
    bool reversed;
    double rate, dt;
    double endFrame;
    bool endReversed, playing;
    std::vector<std::string> crossed;
  } cases[] = {
      {Mode::Single, 0, false, 1, 9, 9, false, true, {"eight", "nine"}},
      {Mode::Single, 8, false, 1, 5, 10, false, false, {"nine", "end"}},
      {Mode::Single, 9, false, -2, 5, 0, false, false, {"eight", "start"}},
      {Mode::Single, 9, false, 0, 5, 9, false, true, {}},
      {Mode::Single, 9, false, std::nan(""), 5, 9, false, true, {}},
      {Mode::Loop, 8, false, 1, 25, 3, false, true, {"nine", "end", "start", "eight"}},
      {Mode::Loop, 9, false, 1, 1, 0, false, true, {"end", "start"}},
      {Mode::Loop, 1, false, -1, 2, 9, false, true, {"start", "end", "nine"}},
      {Mode::Loop, 9, false, HUGE_VAL, 1, 9, false, true, {}},
      {Mode::Mirror, 9, false, 1, 4, 7, true, true, {"end", "nine", "eight"}},
      {Mode::Mirror, 2, true, 1, 4, 2, false, true, {"start"}},
      {Mode::Mirror, 2, true, -1, 1, 3, true, true, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE("mode " + std::to_string(int(c.mode)) + " from " + std::to_string(c.frame));
    ScalarAnimationPlayback playback(
        {.fps = 1, .length = 10, .mode = c.mode, .keyframes = {{0, 0}, {10, 10}}, .events = events});
    playback.frame = c.frame;
    playback.reversed = c.reversed;
    playback.rate = c.rate;
    playback.Advance(c.dt);
    EXPECT_DOUBLE_EQ(playback.frame, c.endFrame);
    EXPECT_EQ(playback.reversed, c.endReversed);
    EXPECT_EQ(playback.playing, c.playing);
    // Two events at the same moment come in any order.
    std::vector<std::string> crossed = NamesOf(playback.pendingEvents);
    if (c.mode == Mode::Loop) {
      EXPECT_THAT(crossed, ::testing::UnorderedElementsAreArray(c.crossed));
    } else {
      EXPECT_EQ(crossed, c.crossed);
    }
  }
}

// Steps of a tenth add up with an error in the last digit, in which an event must not get lost.
TEST(ScalarAnimationPlayback, ManySmallStepsGoAsFarAsOneAndMissNothing) {
  for (const Mode mode : {Mode::Single, Mode::Loop, Mode::Mirror}) {
    for (const double rate : {1.0, -0.7, 0.3}) {
      SCOPED_TRACE("mode " + std::to_string(int(mode)) + ", rate " + std::to_string(rate));
      ScalarAnimationPlayback small({.fps = 1,
                                     .length = 3,
                                     .mode = mode,
                                     .keyframes = {{0, 0}, {3, 3}},
                                     .events = {{0, "start"}, {1, "one"}, {2, "two"}, {3, "end"}}});
      small.rate = rate;
      small.frame = 1.5;
      ScalarAnimationPlayback large = small;
      std::size_t largeEvents = 0;
      for (int second = 0; second < 1000; ++second) {
        for (int i = 0; i < 10; ++i) small.Advance(0.1);
        large.Advance(1);
        largeEvents += large.pendingEvents.size();
        large.pendingEvents.clear();
      }
      EXPECT_NEAR(small.frame, large.frame, 1e-9);
      EXPECT_EQ(small.reversed, large.reversed);
      EXPECT_EQ(small.playing, large.playing);
      EXPECT_NEAR(double(small.pendingEvents.size()), double(largeEvents), 1);
    }
  }
}

TEST(ScalarAnimationPlayback, StartsAnewFromWhereItEnded) {
  ScalarAnimationPlayback playback({.fps = 10, .keyframes = {{0, 0}, {30, 60}}, .events = {}});
  EXPECT_TRUE(playback.playing);
  playback.Advance(1);
  EXPECT_FLOAT_EQ(playback.Value(), 20);
  playback.Advance(9);
  EXPECT_FALSE(playback.playing);
  EXPECT_FLOAT_EQ(playback.Value(), 60);
  playback.Play();
  EXPECT_EQ(playback.frame, 0);
  playback.rate = -1;
  playback.Advance(1);
  playback.Play();
  EXPECT_EQ(playback.frame, 30);

  playback.SetFrame(std::nan(""));
  EXPECT_EQ(playback.frame, 30);
  playback.SetFrame(99);
  EXPECT_EQ(playback.frame, 30);
  playback.SetFrame(12);
  EXPECT_TRUE(playback.playing);
  playback.Stop();
  EXPECT_EQ(playback.frame, 0);
  playback.Advance(1);
  EXPECT_EQ(playback.frame, 0);

  EXPECT_FALSE(ScalarAnimationPlayback({.fps = 10, .startPaused = true}).playing);
  EXPECT_FALSE(ScalarAnimationPlayback(ScalarAnimation{}).playing);
}

json Setting(const char* options, const char* lanes) {
  return json::parse(R"({"value": "7 8", "animation": {"options": )" + std::string(options) + ", " + lanes + "}}");
}

TEST(ResolveScalarAnimation, ReadsWhatDocumentsHold) {
  const auto curve = ResolveScalarAnimation(Setting(R"({"fps": "30", "length": 60, "mode": "loop", "name": "sway",
      "startpaused": 1, "events": [{"frame": 9, "name": "late"}, {"name": "early"}, {"frame": 1}, 3]})",
                                                    R"("c1": [{"frame": 20, "value": "2.5 px"}, {"frame": 4}, "junk",
      {"frame": 10, "value": true, "front": {"x": 3, "y": "-1", "enabled": {"value": true}}, "back": 5}])"),
                                            1);
  ASSERT_TRUE(curve);
  EXPECT_EQ(curve->baseValue, 8);
  EXPECT_EQ(curve->fps, 30);
  EXPECT_EQ(curve->FrameCount(), 60);
  EXPECT_EQ(curve->mode, Mode::Loop);
  EXPECT_EQ(curve->name, "sway");
  EXPECT_TRUE(curve->startPaused);
  EXPECT_THAT(NamesOf(curve->events), ElementsAre("early", "late"));
  ASSERT_EQ(curve->keyframes.size(), 2u);
  EXPECT_EQ(curve->keyframes[0].frame, 10);
  EXPECT_EQ(curve->keyframes[0].value, 1);
  EXPECT_TRUE(curve->keyframes[0].front.enabled);
  EXPECT_EQ(curve->keyframes[0].front.x, 3);
  EXPECT_EQ(curve->keyframes[0].front.y, -1);
  EXPECT_FALSE(curve->keyframes[0].back.enabled);
  EXPECT_EQ(curve->keyframes[1].value, 2.5f);
}

TEST(ResolveScalarAnimation, FindsNoCurveInAnythingElse) {
  const char* lane = R"("c0": [{"frame": 0, "value": 1}])";
  EXPECT_TRUE(ResolveScalarAnimation(Setting("{}", lane), 0));
  EXPECT_FALSE(ResolveScalarAnimation(Setting("{}", lane), 1));
  EXPECT_FALSE(ResolveScalarAnimation(Setting("{}", lane), 4));
  EXPECT_FALSE(ResolveScalarAnimation(Setting("[]", lane), 0));
  for (const char* text : {R"("c0": [])", R"("c0": [{"frame": 1}])", R"("c0": {"frame": 1, "value": 1})"})
    EXPECT_FALSE(ResolveScalarAnimation(Setting("{}", text), 0)) << text;
  for (const char* text :
       {"5", "null", "{}", R"({"animation": 3})", R"({"animation": {"c0": [{"frame":0,"value":1}]}})"})
    EXPECT_FALSE(ResolveScalarAnimation(json::parse(text), 0)) << text;
}

TEST(ResolveScalarAnimation, AWrappedLoopEndsAsItBegins) {
  const auto curve = [](int length, int second, int third) {
    return *ResolveScalarAnimation(
        Setting(
            (R"({"fps": 30, "wraploop": "true", "length": )" + std::to_string(length) + "}").c_str(),
            (R"("c0": [{"frame": 0, "value": 5, "front": {"x": 4, "y": 2, "enabled": true}}, {"value": 6, "frame": )" +
             std::to_string(second) + R"(}, {"value": 7, "frame": )" + std::to_string(third) + "}]")
                .c_str()),
        0);
  };
  const ScalarAnimation closed = curve(60, 30, 90);
  ASSERT_EQ(closed.keyframes.size(), 3u);
  EXPECT_EQ(closed.keyframes[2].frame, 60);
  EXPECT_EQ(closed.keyframes[2].value, 5);
  EXPECT_TRUE(closed.keyframes[2].back.enabled);
  EXPECT_EQ(closed.keyframes[2].back.x, -4);
  EXPECT_EQ(closed.keyframes[2].back.y, -2);
  EXPECT_EQ(curve(90, 30, 90).keyframes[2].value, 5);
  EXPECT_EQ(curve(50, 60, 100).keyframes.size(), 1u);
  EXPECT_EQ(curve(0, 30, 90).keyframes[2].value, 7);
}

}  // namespace
}  // namespace zadaradud
