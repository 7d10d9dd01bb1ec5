#include "Runtime/LiveProperties.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <nlohmann/json.hpp>

#include "Project/ProjectProperties.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/SettingValues.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

SceneRuntimeBootstrap With(PropertyMap properties) {
  SceneRuntimeBootstrap bootstrap;
  bootstrap.projectProperties = std::move(properties);
  return bootstrap;
}

RuntimeScalarValue Number(float value) { return RuntimeScalarValue::Float(value); }

TEST(LiveProperties, APreviewChangesLiveSettingsAndNamesTheHeldOnes) {
  const auto path = std::filesystem::path(::testing::TempDir()) / "live-properties-project.json";
  std::ofstream(path) << R"({"type": "scene", "general": {"properties": {
    "rain":  {"type": "bool", "value": true},
    "speed": {"type": "slider", "value": 0.5, "min": 0, "max": 2},
    "tint":  {"type": "color", "value": "1 0.5 0"},
    "title": {"type": "textinput", "value": "Hello"}}}})";
  PropertyMap properties;
  ASSERT_TRUE(ParseProjectProperties(path.string(), &properties));
  std::filesystem::remove(path);

  SceneRuntimeContext context(With(properties));
  const auto setting = [](const char* text) { return nlohmann::json::parse(text); };
  const auto rain = ResolveBoolSetting(context, setting(R"({"user": "rain", "value": false})"), "");
  const auto speed = ResolveFloatSetting(context, setting(R"({"user": "speed", "value": 9})"), "");
  const auto tint = ResolveVec3Setting(context, setting(R"({"user": "tint", "value": "0 0 0"})"), "");
  const auto title = ResolveStringSetting(context, setting(R"({"user": "title", "value": ""})"), "");
  context.properties->NoteLoadOnlyProperty("rain");

  const ProjectPropertyPreview preview =
      context.properties->PreviewProjectPropertyOverride({{"rain", RuntimeScalarValue::Bool(false)},
                                                          {"speed", Number(2)},
                                                          {"tint", RuntimeScalarValue::String("0 0.25 1")},
                                                          {"title", RuntimeScalarValue::String("Bye")}});
  EXPECT_THAT(preview.changed, ElementsAre("speed", "tint", "title"));
  EXPECT_THAT(preview.heldAtLoad, ElementsAre("rain"));
  EXPECT_TRUE(rain->getBool());
  EXPECT_EQ(speed->getFloat(), 2);
  EXPECT_EQ(tint->getVec3(), (Vector3f{0, 0.25f, 1}));
  EXPECT_EQ(title->getString(), "Bye");

  // Each preview is applied over the defaults, not over the last one.
  EXPECT_THAT(context.properties->PreviewProjectPropertyOverride({{"speed", Number(2)}}).changed,
              ElementsAre("tint", "title"));
  EXPECT_THAT(context.properties->ResetProjectPropertyOverride(), ElementsAre("speed"));
  EXPECT_THAT(context.properties->ResetProjectPropertyOverride(), IsEmpty());
  EXPECT_EQ(speed->getFloat(), 0.5f);
}

TEST(LiveProperties, WhatDidNotExistAtLoadIsHeldBackToo) {
  SceneRuntimeContext context({});
  context.properties->NoteLoadOnlyProperty("late");
  const ProjectPropertyPreview preview = context.properties->PreviewProjectPropertyOverride({{"late", Number(1)}});
  EXPECT_THAT(preview.changed, IsEmpty());
  EXPECT_THAT(preview.heldAtLoad, ElementsAre("late"));
  EXPECT_EQ(context.properties->FindPropertyValue("late"), nullptr);
}

TEST(LiveProperties, APropertyMayBeFollowedBeforeItExists) {
  SceneRuntimeContext context({});
  DynamicValue* const followed = context.properties->FollowProperty("late", DynamicValue(3.0f));
  EXPECT_EQ(followed->getFloat(), 3);
  EXPECT_EQ(context.properties->FollowProperty("late", DynamicValue(4.0f)), followed);
  EXPECT_EQ(context.properties->FindPropertyValue("late"), nullptr);

  EXPECT_THAT(context.properties->ApplyProjectPropertyOverride({{"late", Number(5)}, {"b", Number(1)}, {"C", {}}}),
              ElementsAre("C", "b", "late"));
  EXPECT_EQ(context.properties->FindPropertyValue("late"), followed);
  EXPECT_EQ(followed->getFloat(), 5);
}

TEST(LiveProperties, AListenerThatThrowsDoesNotStopTheScripts) {
  SceneRuntimeContext context(With({{"a", Number(1)}}));
  const auto stop =
      context.properties->FindPropertyValue("a")->listen([](const DynamicValue&) { throw std::runtime_error("no"); });
  EXPECT_THROW(context.properties->ApplyProjectProperties({{"a", Number(2)}}), std::runtime_error);
  EXPECT_FALSE(context.properties->ApplyingProperties());
}

}  // namespace
}  // namespace zadaradud
