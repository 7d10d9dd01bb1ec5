#include "Runtime/Layers/LightLayers.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/ScalarAnimation.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

struct LightLayersTest : ::testing::Test {
  LightLayersTest() {
    context.AttachScene(&scene);
    scene.lights.push_back(std::make_unique<SceneLight>());
    light = scene.lights.back().get();
    light->node = std::make_shared<SceneNode>();
    light->onChange = [this] { ++notices; };
    lights.RegisterLightLayer("light", light, "lpoint");
  }

  Scene scene;
  SceneRuntimeContext context{{}};
  LightLayers& lights = *context.lights;
  SceneLight* light;
  int notices = 0;
};

TEST_F(LightLayersTest, TakesNumbersFlagsAndVectorsAndTellsWhatMustBePlannedAnew) {
  const struct {
    const char* member;
    std::vector<double> written;
    bool known;
    std::vector<double> read;
    int notices;
  } steps[] = {
      {"color", {0.5}, true, {0.5, 0.5, 0.5}, 0},
      {"color", {1, 0}, true, {1, 0, 1}, 0},
      {"controlpoint", {1, 2, 3, 4}, true, {1, 2, 3}, 0},
      {"radius", {8}, true, {8}, 0},
      {"radius", {1e39}, true, {8}, 0},  // no float can hold it
      {"radius", {NAN}, true, {8}, 0},
      {"radius", {}, false, {8}, 0},
      {"castshadow", {1}, true, {1}, 1},
      {"castshadow", {2}, true, {1}, 1},
      {"castvolumetrics", {1}, true, {1}, 2},
      {"castshadow", {0}, true, {0}, 3},
  };
  for (const auto& step : steps) {
    SCOPED_TRACE(step.member);
    EXPECT_EQ(lights.SetNodeLightMember("light", step.member, step.written), step.known);
    EXPECT_EQ(lights.NodeLightMember("light", step.member), step.read);
    EXPECT_EQ(notices, step.notices);
  }
  EXPECT_FALSE(lights.SetNodeLightMember("light", "unknown", steps[0].written));
  EXPECT_EQ(lights.NodeLightMember("light", "unknown"), std::nullopt);
}

TEST_F(LightLayersTest, KeepsTheWordOfItsKind) {
  EXPECT_TRUE(lights.SetNodeLightKind("light", "LSPOT"));
  EXPECT_EQ(light->kind, LightKind::None);
  EXPECT_EQ(lights.NodeLightKind("light"), "LSPOT");
  EXPECT_TRUE(lights.SetNodeLightKind("light", "other"));
  EXPECT_EQ(notices, 1);
  EXPECT_FALSE(lights.SetNodeLightKind("none", "lspot"));
}

TEST_F(LightLayersTest, GoesOutWithTheLayerThatItHangsOnAndStaysReachable) {
  const auto layer = std::make_shared<SceneNode>();
  layer->AppendChild(light->node);
  scene.shadows.enabled = true;
  context.runtimeLayers->RetireLayer(layer);
  EXPECT_TRUE(scene.lights.empty());
  EXPECT_TRUE(scene.shadows.topologyChanged);
  EXPECT_TRUE(lights.SetNodeLightMember("light", "radius", std::vector<double>{2}));
}

}  // namespace
}  // namespace zadaradud
