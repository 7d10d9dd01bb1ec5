#include <gmock/gmock.h>

#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/TestWallpaper.h"
#include "Scene/SceneLight.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;
using ::testing::Pair;

struct Lamps : testing::TestWallpaper {
  Lamps() : TestWallpaper(ZORVANE_TESTS "/Fixtures/garden") {}

  std::shared_ptr<Scene> Light(const std::string& objects) {
    return Parse(R"({"general": {"bloom": false, "camerafade": false}, "objects": [)" + objects + "]}");
  }
};

TEST(LoadLightEntry, HiddenLightsKeepTheirSlots) {
  const auto scene = Lamps().Light(R"({"light": "lpoint", "visible": false}, {"light": "lspot"}, {"light": "ltube"},
                                      {"light": "ldirectional"}, {"light": "spot"}, {"light": "lpoint"})");
  std::vector<std::pair<LightKind, int>> lights;
  for (const auto& light : scene->lights) lights.emplace_back(light->kind, light->slot);
  EXPECT_THAT(lights, ElementsAre(Pair(LightKind::Spot, 1), Pair(LightKind::Tube, 2), Pair(LightKind::Directional, 3),
                                  Pair(LightKind::None, 0), Pair(LightKind::Point, 0)));
}

TEST(LoadLightEntry, SettingsFollowWhatDrivesThem) {
  Lamps lamps;
  lamps.properties = {{"reach", RuntimeScalarValue::Float(9)}, {"hue", RuntimeScalarValue::String("0 1 0")}};
  const auto scene = lamps.Light(R"({"light": "lpoint", "exponent": 3, "radius": {"user": "reach", "value": 5},
      "color": {"user": "hue", "value": "1 1 1"},
      "intensity": {"value": 2, "animation": {"c0": [{"frame": 0, "value": 4}], "options": {"fps": 30, "length": 60}}}})");
  const SceneLight& light = *scene->lights.at(0);
  EXPECT_EQ(light.exponent, 3);
  EXPECT_EQ(light.radius, 9);
  EXPECT_EQ(light.colour, (Vector3f{0, 1, 0}));
  EXPECT_EQ(light.intensity, 4);

  lamps.properties["reach"] = RuntimeScalarValue::Float(4);
  scene->runtime->properties->ApplyProjectProperties(lamps.properties);
  scene->runtime->Tick(0.016);
  EXPECT_EQ(light.radius, 4);
}

TEST(LoadLightEntry, LightsOfOneNameEachGoWhereTheirOwnSettingsSay) {
  Lamps lamps;
  lamps.properties = {{"place", RuntimeScalarValue::String("1 2 3")}, {"on", RuntimeScalarValue::Bool(true)}};
  const auto scene = lamps.Light(R"(
      {"id": 1, "name": "Lamp", "light": "lpoint", "origin": {"user": "place"}, "visible": {"user": "on"}},
      {"id": 2, "name": "Lamp", "light": "lpoint", "origin": "7 7 7", "visible": {"user": "on"}})");
  lamps.properties = {{"place", RuntimeScalarValue::String("4 5 6")}, {"on", RuntimeScalarValue::Bool(false)}};
  scene->runtime->properties->ApplyProjectProperties(lamps.properties);
  scene->runtime->Tick(0.016);
  EXPECT_EQ(scene->lights.at(0)->node->Translate(), (Vector3f{4, 5, 6}));
  EXPECT_EQ(scene->lights.at(1)->node->Translate(), (Vector3f{7, 7, 7}));
  for (const auto& light : scene->lights) EXPECT_FALSE(light->node->visible);
}

TEST(LoadLightEntry, ALightThatLeavesTheFogIsTakenOutOnce) {
  Lamps lamps;
  lamps.request.propertyValues = nullptr;
  const auto scene = lamps.Light(R"({"light": "lspot", "castvolumetrics": true})");
  SceneLight& light = *scene->lights.at(0);
  light.flags = 0;
  light.onChange();
  EXPECT_TRUE(std::exchange(scene->volumetricsDirty, false));
  light.onChange();
  EXPECT_FALSE(scene->volumetricsDirty);
}

}  // namespace
}  // namespace zadaradud
