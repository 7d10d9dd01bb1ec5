#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Scene/Parse/wpscene/TestAssets.h"
#include "Scene/Parse/wpscene/WPCameraObject.h"
#include "Scene/Parse/wpscene/WPLightObject.h"
#include "Scene/Parse/wpscene/WPShapeObject.h"
#include "Scene/Parse/wpscene/WPSoundObject.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;
using ::testing::ElementsAre;

TEST(WPLightObject, ReadsItsMembers) {
  const json intensity = {{"user", "brightness"}, {"value", 2}};
  WPLightObject light;
  ASSERT_TRUE(light.FromJson(
      {{"id", 3}, {"light", "lspot"}, {"intensity", intensity}, {"innercone", "30"}, {"controlpoint", {1, 2}}}));
  EXPECT_EQ(light.id, 3);
  EXPECT_EQ(light.light, "lspot");
  EXPECT_EQ(light.intensity, 2);
  EXPECT_EQ(light.intensitySetting, intensity);
  EXPECT_EQ(light.innercone, 20);
  EXPECT_THAT(light.controlpoint, ElementsAre(2, 0, 0));
  EXPECT_FALSE(WPLightObject().FromJson(json::array()));
}

TEST(WPLightObject, HasACookieThatAScriptMaySwitchOn) {
  const std::pair<json, std::string> cases[] = {
      {{{"usecookie", true}}, "cookie/flashlight1"},
      {{{"usecookie", true}, {"cookie", ""}}, "cookie/flashlight1"},
      {{{"usecookie", true}, {"cookie", "window"}}, "window"},
      {{{"cookie", "window"}}, "window"},
      {json::object(), "cookie/flashlight1"},
  };
  for (const auto& [object, cookie] : cases) {
    WPLightObject light;
    ASSERT_TRUE(light.FromJson(object));
    EXPECT_EQ(light.cookie, cookie) << object;
  }
}

TEST(WPSoundObject, NamesFilesAndWhatItsVolumeFollows) {
  WPSoundObject sound;
  ASSERT_TRUE(
      sound.FromJson({{"sound", {"", 1, "rain.ogg"}}, {"volume", {{"value", 0.5}, {"user", {{"name", "v"}}}}}}));
  EXPECT_THAT(sound.sounds, ElementsAre("rain.ogg"));
  EXPECT_EQ(sound.volume, 0.5f);
  EXPECT_EQ(sound.volumeUserProperty, "v");
  EXPECT_TRUE(sound.fieldBindings.contains("volume"));

  WPSoundObject silent;
  EXPECT_TRUE(silent.FromJson({{"sound", json::array()}, {"volume", {{"user", 1}}}}));
  EXPECT_EQ(silent.volumeUserProperty, "");
  EXPECT_FALSE(silent.FromJson({{"sound", "rain.ogg"}}));
}

TEST(WPShapeObject, KeepsTheEffectsThatCanBeUsed) {
  testing::LogCapture log;
  const testing::TestAssets assets(
      {{"m.json", R"({"passes": [{"shader": "s"}]})"}, {"e.json", R"({"passes": [{"material": "m.json"}]})"}});
  WPShapeObject shape;
  ASSERT_TRUE(shape.FromJson(
      {{"shape", "quad"}, {"effects", {{{"file", "e.json"}, {"id", 1}}, {{"id", 2}}, {{"file", "e.json"}, {"id", 3}}}}},
      assets.vfs()));
  ASSERT_EQ(shape.effects.size(), 2u);
  EXPECT_EQ(shape.effects[1].id, 3);
  EXPECT_THAT(log.Take(), ElementsAre("1 effect instance has no file"));
}

TEST(WPCameraObject, KeepsItsZoomAsWritten) {
  WPCameraObject camera;
  ASSERT_TRUE(camera.FromJson({{"camera", "main"}, {"zoom", "2"}, {"fov", 60}}));
  EXPECT_EQ(camera.zoom, 1);
  EXPECT_EQ(camera.zoomSetting, "2");
  EXPECT_EQ(camera.fov, 60);
}

}  // namespace
}  // namespace zadaradud::wpscene
