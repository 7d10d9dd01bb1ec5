#include "Scene/Lighting/ShadowPlanning.h"

#include <gmock/gmock.h>

#include "Scene/Lighting/SelectSceneShadowMaterial.h"
#include "Scene/Lighting/ShadowAtlas.h"
#include "Scene/Lighting/TestLights.h"
#include "Scene/Lighting/UpdateSceneShadows.h"
#include "Scene/ShadowMaterialVariants.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;

constexpr std::uint32_t kShadow = SceneLight::kCastShadow, kCookie = SceneLight::kUseCookie;

TEST(PackShadowAtlas, FillsRowAfterRow) {
  const ShadowAtlasLayout layout = PackShadowAtlas(std::vector<std::uint32_t>(18, 1024));
  for (std::uint32_t i = 0; i < 18; ++i)
    EXPECT_EQ(layout.tiles[i], (ShadowTile{i % 8 * 1024, i / 8 * 1024, 1024})) << i;
  EXPECT_EQ(std::pair(layout.width, layout.height), std::pair(8192u, 3072u));
}

struct Shadows : ::testing::Test {
  Shadows() {
    scene.lightConfig = {.point = 2, .spot = 2, .directional = 1, .pointShadow = 1, .directionalShadow = 1};
    scene.shadows.enabled = caster->castShadow = true;
    caster->AddMesh(std::make_shared<SceneMesh>(MeshUpdate::Static));
    scene.shadows.casterPreparations.push_back({caster, [this] { ++prepared, caster->shadowSlots = {0}; }});
  }

  void refresh() {
    scene.shadows.topologyChanged = true;
    RefreshSceneShadows(scene);
  }

  Scene scene;
  std::shared_ptr<SceneNode> caster = std::make_shared<SceneNode>();
  int prepared = 0;
};

TEST_F(Shadows, ComeAndGoWithLightsAndCastersAndTheAtlasNeverShrinks) {
  refresh();
  EXPECT_EQ(prepared, 0) << "no light needs the caster";

  AddLight(scene, LightKind::Point, kShadow);
  SceneLight& sun = AddLight(scene, LightKind::Directional, kShadow);
  RefreshSceneShadows(scene);
  EXPECT_TRUE(scene.shadows.views.empty()) << "nobody said that something changed";
  refresh();
  EXPECT_EQ(scene.cameras.size(), 9u);

  sun.node->visible = false;
  refresh();
  EXPECT_EQ(scene.cameras.size(), 6u);
  EXPECT_EQ(scene.renderTargets.at(kShadowAtlas).width, 1024);
  EXPECT_EQ(prepared, 1);

  scene.shadowQuality = 3;
  refresh();
  EXPECT_EQ(prepared, 2) << "its materials were for another quality";

  caster.reset();
  refresh();
  EXPECT_TRUE(scene.shadows.views.empty() && scene.cameras.empty() && scene.shadows.pointRects.empty());
  EXPECT_FALSE(scene.renderTargets.contains(kShadowAtlas));
}

TEST_F(Shadows, TheNearestLightTakesTheViewOver) {
  SceneLight& first = AddLight(scene, LightKind::Point, kShadow, {0, 0, -1});
  SceneLight& second = AddLight(scene, LightKind::Point, kShadow, {0, 0, -2});
  refresh();
  EXPECT_EQ(scene.shadows.views.at(0).light, &first);
  second.node->SetTranslate({});
  UpdateSceneShadows(scene);
  EXPECT_EQ(scene.shadows.views.at(0).light, &second);
}

TEST_F(Shadows, CascadesMoveInWholeTexels) {
  SceneNode& eye = *AddMainCamera(scene, {}).Node();
  AddLight(scene, LightKind::Directional, kShadow);
  refresh();
  for (const float height : {0.01f, 0.33f, 7.77f}) {
    eye.SetTranslate({0, height, 0});
    UpdateSceneShadows(scene);
    const float texels = scene.shadows.projections[13] * 128;
    EXPECT_NEAR(texels, std::floor(-height / 10 * 256), 1e-3) << height;
  }
}

TEST_F(Shadows, ASurplusLightDoesNotTakeTheCookie) {
  scene.lightConfig.spotCookie = 1;
  SceneLight& near = AddLight(scene, LightKind::Spot, kCookie);
  SceneLight& far = AddLight(scene, LightKind::Spot, kCookie, {0, 0, -5});
  near.cookie = "near", far.cookie = "far";
  PlanSceneShadows(scene, false);
  EXPECT_EQ(scene.ResolveRenderTargetName(kLightCookieAlias), "near");
  near.node->visible = far.node->visible = false;
  UpdateSceneShadows(scene);
  EXPECT_EQ(scene.ResolveRenderTargetName(kLightCookieAlias), "_rt_lightCookie");
  EXPECT_THAT(scene.shadows.projections, ::testing::Each(0));
}

TEST_F(Shadows, AMaterialKeepsItsConstantsAndOutlivesAVersionThatFails) {
  caster->mesh->AddMaterial({.name = "lit", .constants = {{"g_Paint", 0.5f}}});
  SceneMaterial& material = *caster->mesh->FirstMaterial();
  int builds = 0;
  material.shadowVariants = std::make_shared<ShadowMaterialVariants>();
  material.shadowVariants->shadowAtlasSlots = {1};
  material.shadowVariants->build = [&builds](bool) {
    if (++builds == 1) return ShadowMaterialVersion();
    return ShadowMaterialVersion{
        std::make_shared<SceneMaterial>(SceneMaterial{.constants = {{"g_Paint", 1.0f}, {"g_New", 2.0f}}})};
  };
  AddLight(scene, LightKind::Point, kShadow);
  refresh();

  SelectSceneShadowMaterial(scene, caster.get(), 0);
  EXPECT_TRUE(material.textures.empty());
  for (int graph = 0; graph < 2; ++graph) SelectSceneShadowMaterial(scene, caster.get(), 0);
  EXPECT_THAT(material.textures, ElementsAre("", kShadowAtlas));
  EXPECT_EQ(material.constants["g_Paint"][0], 0.5f);
  EXPECT_EQ(material.constants["g_New"][0], 2.0f);
  EXPECT_EQ(builds, 2);
}

}  // namespace
}  // namespace zadaradud
