#include "Runtime/Settings/SettingValues.h"

#include <gmock/gmock.h>

#include <nlohmann/json.hpp>

#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Scripts/ScriptedDynamicValue.h"
#include "Runtime/Scripts/TestScripts.h"
#include "Runtime/Settings/SettingClocks.h"

namespace zadaradud {
namespace {

using nlohmann::json;

class SettingValuesTest : public ::testing::Test {
 protected:
  SettingValuesTest() {
    auto scripts = std::make_unique<testing::StandInScriptEngine>();
    engine = scripts.get();
    SceneRuntimeBootstrap bootstrap;
    bootstrap.projectProperties = {{"brightness", RuntimeScalarValue::Float(0.75f)},
                                   {"season", RuntimeScalarValue::String("2")},
                                   {"tint", RuntimeScalarValue::String("1 0.5 0")}};
    bootstrap.scriptEngine = std::move(scripts);
    context = std::make_unique<SceneRuntimeContext>(std::move(bootstrap));
  }
  DynamicValue& property(const char* name) { return *context->properties->FollowProperty(name, DynamicValue()); }

  testing::StandInScriptEngine* engine;
  std::unique_ptr<SceneRuntimeContext> context;
};

TEST_F(SettingValuesTest, ReadsConstantsOfEveryKind) {
  const auto text = [](const std::unique_ptr<DynamicValue>& value) { return value->toString(); };
  const struct {
    const char* setting;
    const char *truth, *number, *vec2, *vec3, *vec4, *string;
  } cases[] = {
      {"5", "1", "5.000000", "5.000000, 5.000000", "5.000000, 5.000000, 5.000000",
       "5.000000, 5.000000, 5.000000, 5.000000", ""},
      {R"("1 2 3")", "0", "1.000000", "1.000000, 2.000000", "1.000000, 2.000000, 3.000000",
       "1.000000, 2.000000, 3.000000, 0.000000", "1 2 3"},
      {R"({"value": "1,2,3"})", "0", "1.000000", "1.000000, 0.000000", "1.000000, 0.000000, 0.000000",
       "1.000000, 0.000000, 0.000000, 0.000000", "1,2,3"},
      {R"({"value": [1, true, 3, 4]})", "0", "0.000000", "1.000000, 0.000000", "0.000000, 0.000000, 0.000000",
       "1.000000, 0.000000, 3.000000, 4.000000", ""},
      {"[1, 2]", "0", "0.000000", "1.000000, 2.000000", "0.000000, 0.000000, 0.000000",
       "1.000000, 2.000000, 0.000000, 0.000000", ""},
      {"true", "1", "1.000000", "1.000000, 0.000000", "0.000000, 0.000000, 0.000000",
       "1.000000, 0.000000, 0.000000, 0.000000", ""},
      {R"("true")", "1", "0.000000", "0.000000, 0.000000", "0.000000, 0.000000, 0.000000",
       "0.000000, 0.000000, 0.000000, 0.000000", "true"},
      {R"({"value": {"text": "hello"}})", "0", "0.000000", "0.000000, 0.000000", "0.000000, 0.000000, 0.000000",
       "0.000000, 0.000000, 0.000000, 0.000000", "hello"},
      {R"({"text": "hello"})", "0", "0.000000", "0.000000, 0.000000", "0.000000, 0.000000, 0.000000",
       "0.000000, 0.000000, 0.000000, 0.000000", "hello"},
      {"1e300", "1", "0.000000", "0.000000, 0.000000", "0.000000, 0.000000, 0.000000",
       "0.000000, 0.000000, 0.000000, 0.000000", ""},
      {"null", "0", "0.000000", "0.000000, 0.000000", "0.000000, 0.000000, 0.000000",
       "0.000000, 0.000000, 0.000000, 0.000000", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.setting);
    const json setting = json::parse(c.setting);
    EXPECT_EQ(text(ResolveBoolSetting(*context, setting, "")), c.truth);
    EXPECT_EQ(text(ResolveFloatSetting(*context, setting, "")), c.number);
    EXPECT_EQ(text(ResolveVectorSetting(*context, setting, 1, "")), c.number);
    EXPECT_EQ(text(ResolveVectorSetting(*context, setting, 2, "")), c.vec2);
    EXPECT_EQ(text(ResolveVectorSetting(*context, setting, 3, "")), c.vec3);
    EXPECT_EQ(text(ResolveVectorSetting(*context, setting, 4, "")), c.vec4);
    EXPECT_EQ(text(ResolveStringSetting(*context, setting, "")), c.string);
  }
}

TEST_F(SettingValuesTest, FollowsTheUserPropertyThatItIsLinkedTo) {
  const auto alpha = ResolveFloatSetting(*context, {{"value", 0.5}, {"user", "brightness"}}, "");
  const auto colour = ResolveVec3Setting(*context, {{"value", "0 0 0"}, {"user", "tint"}}, "");
  EXPECT_EQ(alpha->getFloat(), 0.75f);
  EXPECT_EQ(colour->getVec3(), (Vector3f{1, 0.5f, 0}));
  // A list of choices holds texts.
  const auto chosen = ResolveFloatSetting(*context, {{"value", 0.5}, {"user", "season"}}, "");
  EXPECT_EQ(chosen->getFloat(), 2);
  property("season").update(std::string("0.25"));
  EXPECT_EQ(chosen->getFloat(), 0.25f);

  property("brightness").update(0.25f);
  property("tint").update(std::string("0 0 1"));
  EXPECT_EQ(alpha->getFloat(), 0.25f);
  EXPECT_EQ(colour->getVec3(), (Vector3f{0, 0, 1}));

  // What the project doesn't declare has nothing to say until it is set.
  const auto undeclared = ResolveFloatSetting(*context, {{"value", 0.5}, {"user", "forgotten"}}, "");
  const auto second = ResolveFloatSetting(*context, {{"value", 0.1}, {"user", {{"name", "forgotten"}}}}, "");
  EXPECT_EQ(undeclared->getFloat(), 0.5f);
  EXPECT_EQ(second->getFloat(), 0.1f);
  property("forgotten").update(2.0f);
  EXPECT_EQ(undeclared->getFloat(), 2);
  EXPECT_EQ(second->getFloat(), 2);
}

TEST_F(SettingValuesTest, IsTrueWhileAPropertyMatchesItsCondition) {
  const auto setting = [](json name) {
    return json{{"value", false}, {"user", {{"name", std::move(name)}, {"condition", "2"}}}};
  };
  const auto visible = ResolveBoolSetting(*context, setting("season"), "");
  EXPECT_TRUE(visible->getBool());
  property("season").update(std::string("3"));
  EXPECT_FALSE(visible->getBool());
  property("season").update(2);
  EXPECT_TRUE(visible->getBool());

  EXPECT_EQ(UserPropertyName(setting("season")), "season");
  for (const json& none : {setting(7), json{{"user", 7}}, json("season")}) EXPECT_EQ(UserPropertyName(none), "");
}

TEST_F(SettingValuesTest, IsComputedByTheScriptBesideIt) {
  const json setting = json::parse(R"({
    "value": "0 0 1.5",
    "script": "export function update(value) { return value; }",
    "scriptproperties": {
      "amount": 3,
      "label": {"value": "hi"},
      "on": {"value": false, "user": {"name": "season", "condition": "2"}},
      "speed": {"value": 1, "user": "brightness"},
      "choice": {"value": 0, "user": "season"}
    }
  })");
  const auto playback = std::make_shared<ScalarAnimationPlayback>(ScalarAnimation{});
  const auto value = ResolveVec3Setting(*context, setting, "leaf", Vec3SettingSemantic::Angles, playback);
  const auto* scripted = dynamic_cast<ScriptedDynamicValue*>(value.get());
  ASSERT_TRUE(scripted);
  EXPECT_EQ(value->getVec3(), (Vector3f{0, 0, 1.5f}));

  EXPECT_TRUE(engine->created.empty()) << "it waits for the scene";
  context->scripts->StartWaitingScripts();
  ASSERT_EQ(engine->created.size(), 1u);
  const auto& [request, script, name, program] = engine->created.front();
  EXPECT_EQ(json(script), setting["script"]);
  EXPECT_EQ(name, "leaf");
  EXPECT_EQ(request.semantic, PropertyScriptValueSemantic::Angles);
  EXPECT_EQ(request.animationLayerIndex, -1);
  EXPECT_EQ(context->clocks->FindSettingAnimation(request.settingAnimationReference), playback.get());
  EXPECT_EQ(request.properties.at("amount")->getFloat(), 3);
  EXPECT_EQ(request.properties.at("label")->getString(), "hi");
  EXPECT_TRUE(request.properties.at("on")->getBool());
  EXPECT_EQ(request.properties.at("speed")->getFloat(), 0.75f);
  EXPECT_EQ(request.properties.at("choice")->getType(), DynamicValueType::Float) << "a script compares it with ===";

  const auto visible = ResolveBoolSetting(*context, {{"script", "export function update() {}"}}, "leaf", 4, "blur");
  context->scripts->StartWaitingScripts();
  EXPECT_EQ(engine->created.back().request.animationLayerIndex, 4);
  EXPECT_EQ(engine->created.back().request.effectReference, "blur");
  EXPECT_EQ(engine->created.back().request.settingAnimationReference, "");
}

TEST_F(SettingValuesTest, IsReadInTheFormInWhichItIsWritten) {
  const std::pair<json, DynamicValueType> cases[] = {
      {true, DynamicValueType::Bool},         {2, DynamicValueType::Float},        {"1 2.5", DynamicValueType::Vec2},
      {"1 0 0 1", DynamicValueType::Vec4},    {{1, 2, 3}, DynamicValueType::Vec3}, {"7", DynamicValueType::String},
      {"3 4 bells", DynamicValueType::String}};
  for (const auto& [datum, form] : cases)
    EXPECT_EQ(ResolveAnySetting(*context, {{"value", datum}}, "")->getType(), form) << datum;
}

}  // namespace
}  // namespace zadaradud
