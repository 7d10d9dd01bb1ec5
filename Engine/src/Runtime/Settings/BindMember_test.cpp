#include "Runtime/Settings/BindMember.h"

#include <gmock/gmock.h>

#include <nlohmann/json.hpp>

#include "Runtime/DynamicValue.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Scripts/TestScripts.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Utils/Linalg.h"

namespace zadaradud {
namespace {

using nlohmann::json;

struct BindMemberTest : ::testing::Test {
  BindMemberTest() {
    auto scripts = std::make_unique<testing::StandInScriptEngine>();
    engine = scripts.get();
    context = std::make_unique<SceneRuntimeContext>(SceneRuntimeBootstrap{
        .projectProperties = {{"light", RuntimeScalarValue::Float(0.75f)}}, .scriptEngine = std::move(scripts)});
  }
  void Bind(const json& setting, Keyframes keyframes = Keyframes::Played) {
    member = 9;
    BindMember<float>(
        *context, setting, {"lamp"}, [this](float value) { member = value; }, keyframes);
  }

  testing::StandInScriptEngine* engine;
  std::unique_ptr<SceneRuntimeContext> context;
  float member = 9;
};

// From 0 to `end` in a second.
json Ramp(float end, const json& more = json::object()) {
  json options = {{"fps", 10}, {"length", 10}};
  options.update(more);
  return {{"options", options}, {"c0", {{{"frame", 0}, {"value", 0}}, {{"frame", 10}, {"value", end}}}}};
}

TEST_F(BindMemberTest, TheFirstOfSliderScriptAndKeyframesGivesTheValue) {
  constexpr const char* kComputes = "export function update() {}";
  constexpr const char* kListens = "export function cursorClick() {}";
  const struct {
    json setting;
    float played, ignored;
  } cases[] = {
      {0.5, 9, 9},
      {{{"value", 0.5}}, 9, 9},
      {{{"value", 0.5}, {"animation", Ramp(3)}}, 0, 9},
      {{{"value", 0.5}, {"animation", Ramp(3)}, {"user", "light"}}, 0.75f, 0.75f},
      {{{"value", 0.5}, {"animation", Ramp(3)}, {"script", kComputes}}, 0.5f, 0.5f},
      {{{"value", 0.5}, {"animation", Ramp(3)}, {"script", kListens}}, 0, 0.5f},
      {{{"value", 0.5}, {"script", kListens}}, 0.5f, 0.5f},
  };
  for (const auto& [setting, played, ignored] : cases) {
    Bind(setting);
    EXPECT_EQ(member, played) << setting;
    Bind(setting, Keyframes::Ignored);
    EXPECT_EQ(member, ignored) << setting;
  }
  context->scripts->StartWaitingScripts();
  for (const auto& created : engine->created) {
    const bool animated = !created.request.settingAnimationReference.empty();
    EXPECT_EQ(animated, &created != &engine->created.back() && &created != &engine->created.end()[-2]);
  }
}

TEST_F(BindMemberTest, KeyframesWriteOnlyWhileTheyMove) {
  Bind({{"animation", Ramp(4)}});
  context->Tick(0.5);
  EXPECT_EQ(member, 2);
  context->Tick(1);
  EXPECT_EQ(member, 4);
  member = 7;
  context->Tick(1);
  EXPECT_EQ(member, 7);
  EXPECT_EQ(context->DescribeTimeAdvancingWork(), 0u);
}

TEST_F(BindMemberTest, MembersThatShareANameShareTheClockAndNotTheCurve) {
  const json named = {{"name", "intro"}};
  Vector3f colour;
  BindMember<Vector3f>(
      *context, {{"value", "8 8 8"}, {"animation", Ramp(4, named)}}, {"lamp"},
      [&](const Vector3f& value) { colour = value; }, Keyframes::Played);
  Bind({{"animation", Ramp(1, named)}});
  EXPECT_EQ(context->clocks->AnimationCount(), 1u);
  context->Tick(0.5);
  EXPECT_EQ(colour, (Vector3f{2, 8, 8}));
  EXPECT_EQ(member, 0.5f);
}

TEST_F(BindMemberTest, AValueMayGoBeforeOrAfterTheContext) {
  const json setting = {{"animation", Ramp(4)}};
  ResolveMember<float>(*context, setting, {"lamp"}, Keyframes::Played).reset();
  context->Tick(0.5);
  const auto later = ResolveMember<float>(*context, setting, {"lamp"}, Keyframes::Played);
  context.reset();
  EXPECT_EQ(later->getFloat(), 0);
}

}  // namespace
}  // namespace zadaradud
