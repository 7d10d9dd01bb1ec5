#include "Runtime/Settings/SettingClocks.h"

#include <gtest/gtest.h>

#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/TestScripts.h"

namespace zadaradud {
namespace {

TEST(SettingClocks, KeepsOnePlaybackPerNameAndFindsItAgain) {
  SceneRuntimeContext context({.scriptEngine = std::make_unique<testing::StandInScriptEngine>()});
  SettingClocks& clocks = *context.clocks;
  const auto spin = clocks.RegisterScalarAnimation("layer", {.fps = 30, .name = "spin"});
  EXPECT_EQ(clocks.RegisterScalarAnimation("layer", {.fps = 10, .name = "spin"}), spin);
  EXPECT_NE(clocks.RegisterScalarAnimation("other", {.name = "spin"}), spin);
  EXPECT_NE(clocks.RegisterScalarAnimation("layer", {}), clocks.RegisterScalarAnimation("layer", {}));

  EXPECT_EQ(clocks.FindScalarAnimation("layer", "spin"), spin.get());
  EXPECT_EQ(clocks.FindAnimationByName("spin"), spin.get());
  EXPECT_EQ(clocks.FindAnimationByName(""), nullptr);

  const auto clock = clocks.RegisterSettingClock({.name = "blink"});
  EXPECT_EQ(clocks.FindScalarAnimation("<lock:1", "blink"), clock.get());
  EXPECT_EQ(clocks.RegisterSettingAnimation(clock), "setting:2");
  EXPECT_EQ(clocks.FindSettingAnimation("setting:2"), clock.get());
  EXPECT_EQ(clocks.RegisterSettingAnimation(nullptr), "");
}

TEST(SettingClocks, APlaybackKeepsTheSceneAwakeWhileItRuns) {
  SceneRuntimeContext context({});
  const auto shared = context.clocks->RegisterScalarAnimation("layer", {.fps = 10, .length = 100});
  for (const double dt : {0.5, -1.0, std::numeric_limits<double>::infinity(), std::nan("")}) context.Tick(dt);
  EXPECT_EQ(shared->frame, 5);

  EXPECT_EQ(context.DescribeTimeAdvancingWork(), kAnimationsWork);
  shared->playing = false;
  EXPECT_EQ(context.DescribeTimeAdvancingWork(), 0u);
}

}  // namespace
}  // namespace zadaradud
