#include "Runtime/Settings/NodeTransformSettings.h"

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "Runtime/DynamicValue.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Scripts/TestScripts.h"
#include "Runtime/Settings/NodeVec3Animation.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

using nlohmann::json;

class NodeTransformSettingsTest : public ::testing::Test {
 protected:
  NodeTransformSettingsTest() {
    auto scripts = std::make_unique<testing::StandInScriptEngine>();
    engine = scripts.get();
    SceneRuntimeBootstrap bootstrap;
    bootstrap.projectProperties = {{"tilt", RuntimeScalarValue::String("0 0 0.5")}};
    bootstrap.scriptEngine = std::move(scripts);
    context = std::make_unique<SceneRuntimeContext>(std::move(bootstrap));
  }
  void Register(const json& layer, bool readTimelines = true) {
    RegisterNodeTransformSettings(*context, node.get(), "leaf", layer["origin"], layer["scale"], layer["angles"],
                                  readTimelines);
  }

  testing::StandInScriptEngine* engine;
  std::unique_ptr<SceneRuntimeContext> context;
  std::shared_ptr<SceneNode> node = std::make_shared<SceneNode>("leaf", Vector3f{9, 9, 9});
};

TEST_F(NodeTransformSettingsTest, MovesANodeByKeyframesWithOneClockAndByAUserProperty) {
  const json layer = json::parse(R"({
    "name": "leaf",
    "origin": {"value": "10 20 30", "animation": {
      "relative": true,
      "c1": [{"frame": 0, "value": 0}, {"frame": 30, "value": 60}],
      "options": {"name": "sway", "fps": 30, "mode": "mirror"}}},
    "scale": {"value": "1 2 3", "animation": {
      "c0": [{"frame": 15, "value": 1}, {"frame": 60, "value": 10}],
      "options": {"fps": 60, "parent": {"key": "origin"}}}},
    "angles": {"value": "0 0 0", "user": "tilt", "animation": {
      "c0": [{"frame": 0, "value": 9}], "options": {"fps": 30}}}
  })");
  Register(layer);

  context->Tick(0.4);
  EXPECT_EQ(node->Translate(), (Vector3f{10, 44, 30}));
  EXPECT_EQ(node->Scale(), (Vector3f{1, 2, 3}));  // before its first keyframe it is what the setting says
  EXPECT_EQ(node->Rotation(), (Vector3f{0, 0, 0.5f}));
  context->Tick(1.1);
  EXPECT_EQ(node->Translate(), (Vector3f{10, 80, 30}));  // waits for the longer of the two
  EXPECT_EQ(node->Scale(), (Vector3f{7, 2, 3}));
  context->Tick(2);
  EXPECT_EQ(node->Translate(), (Vector3f{10, 50, 30}));
  EXPECT_EQ(node->Scale(), (Vector3f{1, 2, 3}));

  context->clocks->FindScalarAnimation("leaf", "sway")->SetFrame(20);
  context->properties->ApplyProjectProperties({{"tilt", RuntimeScalarValue::String("0 1 0")}});
  context->Tick(0);
  EXPECT_EQ(node->Translate(), (Vector3f{10, 60, 30}));
  EXPECT_EQ(node->Scale(), (Vector3f{2, 2, 3}));
  EXPECT_EQ(node->Rotation(), (Vector3f{0, 1, 0}));
}

TEST_F(NodeTransformSettingsTest, SharesTheClockAtTheEndOfTheChainOfParents) {
  const struct {
    const char* parents[3];  // of origin, scale and angles
    std::string owners;      // those that have a clock
  } cases[] = {
      {{"", "", ""}, "osa"},
      {{"scale", "", "scale"}, "s"},
      {{"scale", "angles", ""}, "a"},
      {{"scale", "origin", ""}, "osa"},
      {{"scale", "angles", "origin"}, "osa"},
      {{"origin", "origin", "Origin"}, "osa"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.parents[0]) + "," + c.parents[1] + "," + c.parents[2]);
    context = std::make_unique<SceneRuntimeContext>(SceneRuntimeBootstrap{});
    const auto setting = [&](int i) {
      return json{
          {"value", "0 0 0"},
          {"animation",
           {{"c2", {{{"frame", 0}, {"value", 0}}, {{"frame", 9}, {"value", 9}}}},
            {"options", {{"fps", 1}, {"name", std::string(1, "osa"[i])}, {"parent", {{"key", c.parents[i]}}}}}}}};
    };
    Register({{"origin", setting(0)}, {"scale", setting(1)}, {"angles", setting(2)}});
    std::string found;
    for (const char* name : {"o", "s", "a"})
      if (context->clocks->FindScalarAnimation("leaf", name)) found += name;
    EXPECT_EQ(found, c.owners);
    context->Tick(4);
    EXPECT_EQ(node->Translate()[2], 4);
    EXPECT_EQ(node->Scale()[2], 4);
    EXPECT_EQ(node->Rotation()[2], 4);
  }
}

TEST_F(NodeTransformSettingsTest, LeavesAloneWhatNothingChanges) {
  const json keyframes = {{"value", "1 1 1"},
                          {"animation", {{"c0", {{{"frame", 0}, {"value", 5}}}}, {"options", {{"fps", 1}}}}}};
  Register({{"origin", keyframes}, {"scale", "2 2 2"}, {"angles", {{"value", "1 1 1"}}}}, false);
  context->Tick(1);
  EXPECT_EQ(node->Translate(), (Vector3f{9, 9, 9}));
  EXPECT_EQ(node->Scale(), (Vector3f{1, 1, 1}));
  EXPECT_EQ(node->Rotation(), (Vector3f{0, 0, 0}));

  RegisterNodeTransformSettings(*context, nullptr, "leaf", keyframes, keyframes, keyframes, true);
  EXPECT_EQ(ResolveVec3Animation(*context, "leaf", "1 1 1"), nullptr);
  const auto animation = ResolveVec3Animation(*context, "leaf", keyframes);
  ASSERT_TRUE(animation);
  EXPECT_EQ(animation->Value(), (Vector3f{5, 1, 1}));
}

TEST_F(NodeTransformSettingsTest, GivesAScriptTheKeyframesBesideIt) {
  const json angles = json::parse(R"({"value": "0 0 1", "script": "export function update() {}", "animation": {
      "c0": [{"frame": 0, "value": 0}, {"frame": 40, "value": 9}], "options": {"fps": 10}}})");
  Register({{"origin", 0}, {"scale", 1}, {"angles", angles}}, false);
  context->scripts->StartWaitingScripts();
  ASSERT_EQ(engine->created.size(), 1u);
  const PropertyScriptRequest& request = engine->created.front().request;
  EXPECT_EQ(request.semantic, PropertyScriptValueSemantic::Angles);
  const ScalarAnimationPlayback* clock = context->clocks->FindSettingAnimation(request.settingAnimationReference);
  ASSERT_TRUE(clock);
  EXPECT_EQ(clock->animation.length, 40);
  engine->created.front().program->update = [clock](const DynamicValue& current) {
    return std::make_unique<DynamicValue>(current.getVec3() + Vector3f{clock->Value(), 0, 0});
  };
  context->Tick(2);
  EXPECT_EQ(clock->frame, 20);
  EXPECT_EQ(node->Rotation(), (Vector3f{4.5f, 0, 1}));

  json played = angles;
  played["script"] = "thisObject.getAnimation().play()";
  context = std::make_unique<SceneRuntimeContext>(SceneRuntimeBootstrap{});
  Register({{"origin", 0}, {"scale", 1}, {"angles", played}}, true);
  context->Tick(2);
  EXPECT_EQ(node->Rotation(), (Vector3f{4.5f, 0, 1})) << "a script without \"update\" leaves the layer to them";

  // They don't keep a scene awake that has no scripts to play them.
  context = std::make_unique<SceneRuntimeContext>(SceneRuntimeBootstrap{});
  Register({{"origin", 0}, {"scale", 1}, {"angles", angles}}, false);
  context->scripts->StartWaitingScripts();
  EXPECT_EQ(context->DescribeTimeAdvancingWork(), 0u);
}

}  // namespace
}  // namespace zadaradud
