#include "Scene/Parse/Materials/MaterialConstants.h"

#include <gmock/gmock.h>

#include "Runtime/Settings/SettingClocks.h"
#include "Scene/Parse/Effects/UserEffectVisibility.h"
#include "Scene/Parse/Materials/DrivenMaterialConstants.h"
#include "Scene/Parse/Materials/MaterialConstantTimelines.h"
#include "Scene/Parse/Materials/TestMaterials.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

using MaterialConstantsTest = testing::MaterialTest;

TEST_F(MaterialConstantsTest, AreWrittenUnderTheNamesOfTheProgram) {
  auto record = Record(R"("shader": "plain", "constantshadervalues":
      {"tint": 0.5, "size": 1, "sizeStart": 2, "sizeEnd": 3, "gone": 1, "text": {"user": "x"}})");
  record.constantshadervalues["many"].value.assign(17, 2);
  WPShaderInfo info;
  info.aliases = {{"tint", "u_Tint"}, {"sizeStart", "u_A"}, {"sizeEnd", "u_B"}, {"many", "u_Many"}, {"text", "u_T"}};

  SceneMaterial material;
  material.constants["u_Tint"] = {1, 2, 3, 4};
  LoadStaticMaterialConstants(material, record, info, false, MaterialConstantWrite::Overlay);
  EXPECT_EQ(material.constants["u_Tint"], (ShaderValue{0.5, 2, 3, 4}));
  EXPECT_THAT(log_.Take(), IsEmpty());
  LoadMaterialConstantShaderValues(material, record, info);
  EXPECT_EQ(material.constants["u_Tint"], ShaderValue(0.5f));
  EXPECT_EQ(material.constants["u_Many"].size(), 17u);
  EXPECT_FALSE(material.constants.contains("u_T"));
  EXPECT_THAT(log_.Take(), ElementsAre("1 ShaderValue: gone not found in glsl"));
}

// A constant that rises from 0 to 10 in as many frames.
std::string Rising(const std::string& name, const std::string& parent, int frames = 10) {
  const std::string follows = parent.empty() ? "" : R"(, "parent": {"key": ")" + parent + "\"}";
  return "\"" + name + R"(": {"value": 0, "animation": {"options": {"fps": 10, "mode": "loop")" + follows +
         R"(}, "c0": [{"frame": 0, "value": 0}, {"frame": )" + std::to_string(frames) + R"(, "value": 10}]}})";
}

TEST_F(MaterialConstantsTest, TimelinesFollowOneAnother) {
  const auto record =
      Record(R"("shader": "plain", "constantshadervalues": {)" + Rising("a", "b") + "," + Rising("b", "") + "," +
             Rising("lost", "nobody") + "," + Rising("x", "y") + "," + Rising("y", "x") + "}");
  const auto sources = CollectMaterialConstantAnimations(record);
  ASSERT_EQ(sources.size(), 5u);
  std::unordered_map<std::string, ConstantClockGroup> groups;
  for (const auto& [name, key, cannotFollow] :
       {std::tuple{"a", "b", false}, {"b", "b", false}, {"lost", "nobody", true}, {"x", "x", true}, {"y", "x", true}}) {
    const auto group = GroupOfConstantTimeline(name, sources, groups);
    EXPECT_EQ(group.key, key) << name;
    EXPECT_EQ(group.cannotFollow, cannotFollow) << name;
  }

  // As many as a damaged file may hold, each after the next.
  ConstantAnimationSources chain;
  for (int i = 0; i < 60'000; ++i) chain[std::to_string(i)].parentKey = i > 0 ? std::to_string(i - 1) : "";
  groups.clear();
  EXPECT_EQ(GroupOfConstantTimeline("59999", chain, groups).key, "0");
}

TEST_F(MaterialConstantsTest, AreReadComponentByComponent) {
  const auto record = Record(R"("shader": "plain", "constantshadervalues": {
    "colour": {"value": "1 0.5 0", "animation": {"options": {"fps": 10},
      "c0": [{"frame": 3, "value": 1}], "c2": [{"frame": 9, "value": 1}]}},
    "still": {"value": 1, "animation": {"options": {"fps": 10}}},
    "linked": {"value": 0.25, "user": {"name": "p", "condition": "2"}}})");
  const auto sources = CollectMaterialConstantAnimations(record);
  ASSERT_EQ(sources.size(), 1u);
  const auto& colour = sources.at("colour");
  EXPECT_EQ(std::tuple(colour.componentCount, colour.firstAnimated, colour.lastFrame), std::tuple(3, 0, 9));
  EXPECT_EQ(colour.animations[1].Evaluate(0), 0.5f);
  EXPECT_EQ(MaterialConstantSettingJson(record.constantshadervalues.at("linked")).dump(),
            R"({"user":{"condition":"2","name":"p"},"value":0.25})");
}

TEST_F(MaterialConstantsTest, MoveWithOneClockPerGroup) {
  GiveRuntime({{"glow", RuntimeScalarValue::Float(3)}});
  const std::string driven = R"("glow": {"value": 1, "user": "glow", "animation": {"options": {"fps": 10},
                                 "c0": [{"frame": 0, "value": 7}]}})";
  const auto record = Record(R"("shader": "plain", "constantshadervalues": {)" + Rising("a", "b", 20) + "," +
                             Rising("b", "", 10) + "," + Rising("lost", "nobody") + "," + driven + "}");
  WPShaderInfo info;
  info.aliases = {{"a", "u_A"}, {"b", "u_B"}, {"lost", "u_Lost"}, {"glow", "u_Glow"}};
  const auto material = std::make_shared<SceneMaterial>();
  RegisterDrivenMaterialConstants(ctx_, material, record, info, "layer");
  EXPECT_THAT(log_.Take(), ElementsAre("1 material constant timelines of 'layer' cannot follow their parent (nobody)"));

  SceneRuntimeContext& runtime = *ctx_.scene->runtime;
  const auto value = [&](const char* uniform) { return material->constants[uniform][0]; };
  runtime.Tick(0.5);
  EXPECT_FLOAT_EQ(value("u_A"), 2.5);
  EXPECT_FLOAT_EQ(value("u_B"), 5);
  EXPECT_FLOAT_EQ(value("u_Lost"), 0);
  EXPECT_FLOAT_EQ(value("u_Glow"), 3);
  // The clock lasts as long as the longest curve; the shorter one that leads it starts anew by itself.
  runtime.Tick(0.7);
  EXPECT_FLOAT_EQ(value("u_A"), 6);
  EXPECT_FLOAT_EQ(value("u_B"), 2);
}

TEST_F(MaterialConstantsTest, UserPropertiesShowEffectsAtLoad) {
  GiveRuntime({{"snow", RuntimeScalarValue::Bool(false)}});
  std::vector<wpscene::WPImageEffect> effects(3);
  effects[0].visibleSetting = effects[1].visibleSetting = {{"value", true}, {"user", "snow"}};
  effects[1].visibleScripted = true;
  ResolveUserEffectVisibility(ctx_, effects, "layer");
  EXPECT_FALSE(effects[0].visible);
  EXPECT_TRUE(effects[1].visible && effects[2].visible);
  EXPECT_THAT(ctx_.scene->runtime->properties->LoadOnlyProperties(), ElementsAre("snow"));
}

}  // namespace
}  // namespace zadaradud
