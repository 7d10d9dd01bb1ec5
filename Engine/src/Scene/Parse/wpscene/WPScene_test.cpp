#include "Scene/Parse/wpscene/WPScene.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "Utils/Testing.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

WPSceneGeneral General(const json& block, std::uint16_t packageVersion = 0) {
  WPSceneGeneral general;
  EXPECT_TRUE(general.FromJson(block, packageVersion));
  return general;
}

TEST(WPScene, OlderPackagesIgnoreNewerSettings) {
  const json block = {{"hdr", true},
                      {"bloomhdriterations", 3.9},
                      {"bloomtint", "0.5 0.5 0.5"},
                      {"windenabled", {{"user", "wind"}, {"value", true}}},
                      {"lightconfig", {{"point", 2}}},
                      {"fogdistance", true},
                      {"fogheight", true}};
  const struct {
    std::uint16_t version;
    bool since10, since20, since21, since22;
  } cases[] = {{0, true, true, true, true},    {9, false, false, false, false}, {10, true, false, false, false},
               {20, true, true, false, false}, {21, true, true, true, false},   {22, true, true, true, true}};
  for (const auto& row : cases) {
    SCOPED_TRACE(row.version);
    const WPSceneGeneral general = General(block, row.version);
    EXPECT_EQ(general.hdr, row.since10);
    EXPECT_EQ(general.bloomhdriterations, row.since10 ? 3 : 8);
    EXPECT_EQ(general.bloomtint[0], row.since20 ? 0.5f : 1.0f);
    EXPECT_EQ(general.windenabled, row.since21);
    EXPECT_EQ(general.forceSettings.contains("windenabled"), row.since21);
    EXPECT_EQ(general.lightconfig.is_object(), row.since21);
    EXPECT_EQ(general.fogdistance, row.since22);
    EXPECT_TRUE(general.fogheight);
  }
}

TEST(WPScene, ProjectionSaysWhetherTheCanvasHasASize) {
  const struct {
    json general;
    bool orthogonal, sized;
    std::int32_t width;
  } cases[] = {
      {json::object(), true, true, 1920},
      {{{"orthogonalprojection", nullptr}}, false, false, 1920},
      {{{"orthogonalprojection", {{"auto", true}, {"width", 800}}}}, true, true, 1920},
      {{{"orthogonalprojection", {{"auto", 1}, {"width", 0}}}}, true, true, 1920},
      {{{"orthogonalprojection", {{"width", 0}, {"height", 1080}}}}, true, false, 0},
      {{{"orthogonalprojection", {{"width", {{"value", 640.9}}}, {"height", 480}}}}, true, true, 640},
      {{{"orthogonalprojection", {{"width", 1e12}}}}, true, true, 2147483647},
  };
  for (const auto& row : cases) {
    SCOPED_TRACE(row.general.dump());
    const WPSceneGeneral general = General(row.general);
    EXPECT_EQ(general.orthogonal, row.orthogonal);
    EXPECT_EQ(general.orthogonalSized, row.sized);
    EXPECT_EQ(general.orthogonalprojection.width, row.width);
  }
}

TEST(WPScene, KeepsWhatDrivesASetting) {
  const json zoom = {{"user", "zoom"}}, colour = {{"user", "sky"}, {"value", "0.1 0.2 0.3"}};
  const WPSceneGeneral general = General({{"zoom", zoom}, {"clearcolor", colour}, {"camerashake", 1}});
  EXPECT_EQ(general.zoom, 1);
  EXPECT_EQ(general.zoomSetting, zoom);
  EXPECT_THAT(general.clearcolor, ElementsAre(0.1f, 0.2f, 0.3f));
  EXPECT_TRUE(general.clearcolorDriven);
  EXPECT_TRUE(general.camerashake);
}

TEST(WPScene, ReadsVersionAndCameraAndDoesWithoutBlocks) {
  testing::LogCapture log;
  WPScene scene;
  EXPECT_TRUE(scene.FromJson({{"version", 3u},
                              {"general", json::object()},
                              {"camera", {{"eye", "0 0 500"}, {"up", 1}, {"paths", {"a.json", 1, "b.json"}}}}},
                             21));
  EXPECT_EQ(scene.packageVersion, 21);
  EXPECT_EQ(scene.version, 3);
  EXPECT_THAT(scene.camera.eye, ElementsAre(0, 0, 500));
  EXPECT_THAT(scene.camera.up, ElementsAre(1, 0, 0));
  EXPECT_THAT(scene.camera.paths, ElementsAre("a.json", "", "b.json"));
  EXPECT_THAT(log.Take(), IsEmpty());

  WPScene bare;
  EXPECT_TRUE(bare.FromJson({{"version", -1}, {"camera", json::array()}}));
  EXPECT_EQ(bare.version, 0);
  EXPECT_THAT(log.Take(), ElementsAre("1 scene has no camera block, using defaults",
                                      "1 scene has no general block, using defaults"));
  EXPECT_FALSE(bare.FromJson(json::array()));
}

}  // namespace
}  // namespace zadaradud::wpscene
