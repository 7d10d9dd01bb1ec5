#include "Runtime/GeneralSettings.h"

#include <gmock/gmock.h>

#include <cmath>

#include "Runtime/Bindings/SceneUniforms.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/TestRuntime.h"
#include "Scene/Parse/wpscene/WPSceneGeneral.h"
#include "Scene/SceneCamera.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;

class GeneralSettingsTest : public testing::RuntimeTest {
 protected:
  GeneralSettingsTest() {
    wpscene::WPSceneGeneral document;
    document.zoom = NAN;
    document.fogheightend = 1;
    general.RegisterSceneGeneral(document);
  }

  bool Set(std::string_view name, const ShaderValue& value) {
    return general.SetSceneGeneralValue(name, value.values());
  }
  ShaderValue Get(std::string_view name) { return general.SceneGeneralValue(name).value_or(ShaderValue()); }

  GeneralSettings& general = *runtime.general;
};

TEST_F(GeneralSettingsTest, OnlyWhatFitsASettingIsStored) {
  const struct {
    const char* name;
    ShaderValue written;
    bool taken;
    ShaderValue read;
  } cases[] = {
      {"zoom", 0.0f, false, 1.0f},
      {"zoom", 2.0f, true, 2.0f},
      {"perspectiveoverridefov", NAN, false, 95.0f},
      {"bloomhdriterations", 3.9f, true, 3.0f},
      {"bloomhdriterations", -3e10f, true, -2147483648.0f},
      {"clearcolor", 1.0f, false, {0, 0, 0}},
      {"clearcolor", {1, 0.5f, 0}, true, {1, 0.5f, 0}},
      {"camerafade", 0.0f, true, 0.0f},
      {"fogheight", 0.3f, true, 1.0f},
      {"Bloom", 1.0f, false, {}},
      {"cameraparallaxamount", 2.0f, false, 2.0f},  // nobody is there to move the layers
  };
  for (const auto& each : cases) {
    EXPECT_EQ(Set(each.name, each.written), each.taken) << each.name;
    EXPECT_EQ(Get(each.name), each.read) << each.name;
  }
  EXPECT_FALSE(Mutated());
  EXPECT_FALSE(runtime.uniforms->HasSceneUniforms());
}

TEST_F(GeneralSettingsTest, ADriverIsReadAndWritten) {
  DynamicValue driver(4.0f);
  general.AliasSceneGeneralDriver("bloomstrength", &driver);
  std::vector<float> written;
  general.SetSceneGeneralBloomWriter([&](std::string_view, const ShaderValue& value) { written.push_back(value[0]); });
  wpscene::WPSceneGeneral copy;
  general.CopySceneGeneralSettings(copy);
  EXPECT_EQ(copy.bloomstrength, 4);
  EXPECT_TRUE(Set("bloomstrength", 4.0f) && Set("bloomstrength", 5.0f));
  EXPECT_EQ(driver.getFloat(), 5);
  EXPECT_THAT(written, ElementsAre(5));
}

TEST_F(GeneralSettingsTest, FogReachesTheMaterialsThatAreThereAndThoseToCome) {
  SceneNode& node = AddLayer("layer");
  node.AddMesh(std::make_shared<SceneMesh>(MeshUpdate::Static));
  node.mesh->AddMaterial({.constants = {{"g_FogHeightParams", {}}}});
  EXPECT_TRUE(Set("fogheightstart", 2.0f) && Set("fogdistancecolor", {1, 0, 0}));
  EXPECT_EQ(node.mesh->FirstMaterial()->constants, (ShaderValueMap{{"g_FogHeightParams", {2, -1, 0, 1}}}));

  const auto later = std::make_shared<SceneMaterial>(SceneMaterial{.constants = {{"g_FogDistanceColor", {}}}});
  runtime.uniforms->AddSceneUniformMaterial(later);
  EXPECT_EQ(later->constants["g_FogDistanceColor"], (ShaderValue{1, 0, 0}));
  runtime.uniforms->ForgetSceneUniformMaterial(later);
  Set("fogdistancecolor", {0, 1, 0});
  EXPECT_EQ(later->constants["g_FogDistanceColor"], (ShaderValue{1, 0, 0}));
}

TEST_F(GeneralSettingsTest, PostProcessingIsRebuiltOncePerFrame) {
  std::vector<std::uint32_t> calls;
  Set("bloom", 0.0f);
  runtime.Tick(0.1);
  general.SetSceneGeneralFactory([&](std::uint32_t changes) { return calls.emplace_back(changes) != 0; });
  Set("bloomhdriterations", 2.0f);
  runtime.Tick(0.1);
  runtime.Tick(0.1);
  EXPECT_TRUE(Mutated());
  EXPECT_FALSE(general.RefreshSceneGeneralPostProcesses());
  EXPECT_THAT(calls, ElementsAre(GeneralSettings::kBloomChanged, 0));
}

TEST_F(GeneralSettingsTest, SortingAndTheFieldOfViewDependOnTheKindOfScene) {
  Set("customsortorder", 1.0f);
  EXPECT_TRUE(Mutated() && runtime.order->customSortActive);
  Set("transparentsorting", 1.0f);
  EXPECT_TRUE(Mutated());
  EXPECT_FALSE(runtime.order->customSortActive || scene.transparentSorting);
  Set("customsortorder", 0.0f);
  EXPECT_FALSE(Mutated());

  const auto camera = scene.cameras["global_perspective"] = std::make_shared<SceneCamera>();
  Set("fov", 200.0f);
  EXPECT_EQ(camera->projection.fov, 95);
  scene.usesPerspectiveCamera = true;
  Set("farz", 30.0f);
  EXPECT_EQ(camera->projection.fov, 179.9f);
  EXPECT_EQ(camera->projection.farZ, 30);
}

}  // namespace
}  // namespace zadaradud
