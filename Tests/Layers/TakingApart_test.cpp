// A script may hang any layer on one that it made, and destroy that. The examples have layers of every kind, some of
// which read, light or follow others.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/LayerParents.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/LiveProperties.h"
#include "Scene/Particle/ParticleSystem.h"
#include "Tests/Layers/Stage.h"
#include "Tests/Scripts/Menagerie.h"
#include "Video/VideoTextureSource.h"

namespace wallpapers {
namespace {

using namespace nlohmann::literals;

const std::filesystem::path kExamples = ZORVANE_TESTS "/../Examples";

std::vector<std::string> examples() {
  std::vector<std::string> names;
  for (const auto& entry : std::filesystem::directory_iterator(kExamples))
    if (entry.is_directory()) names.push_back(entry.path().filename());
  std::ranges::sort(names);
  return names;
}

class TakingApart : public ::testing::TestWithParam<std::string> {};

TEST_P(TakingApart, WhatIsLeftPlaysOnAndAtLastRests) {
  const zadaradud::testing::LogCapture quiet;
  const zadaradud::testing::PatientScripts patient;
  const zadaradud::testing::TemporaryFolder cache;
  Stage stage(kExamples / GetParam() / "project.json", cache.path());
  zadaradud::SceneRuntimeContext& runtime = stage.runtime();
  stage.frames(2);
  while (runtime.order->LayerCount() > 0) {
    const std::string holder = runtime.runtimeLayers->CreateLayerFromTemplate("models/util/solidlayer.json", {}, {});
    ASSERT_TRUE(runtime.parents->SetNodeParent(runtime.order->LayerNameAt(0), holder, -1, false));
    ASSERT_TRUE(runtime.runtimeLayers->DestroyLayer(holder, nullptr));
    stage.frames(2);
    runtime.properties->ResetProjectPropertyOverride();  // tells all that still listens to the user's choices
  }
  EXPECT_EQ(runtime.DescribeTimeAdvancingWork() & ~zadaradud::kAnimationsWork, 0u) << "only the camera may fly on";
}

INSTANTIATE_TEST_SUITE_P(Examples, TakingApart, ::testing::ValuesIn(examples()), [](const auto& info) {
  std::string name = info.param;
  std::erase(name, '-');
  return name;
});

// The script adds layers of its own, and goes on using all of them when they are gone. So do the layers that stay:
// particles that come from the text and the puppet and collide with the model, and a picture of another layer.
TEST(TakingApartByScript, LayersOfEveryKindGoAtOnceWithTheOneTheyHangOn) {
  zadaradud::testing::LogCapture log;
  const zadaradud::testing::PatientScripts patient;
  scripts::Menagerie menagerie;
  menagerie.document["general"]["lightconfig"]["pointshadow"] = 1;
  for (auto& object : menagerie.document["objects"]) {
    if (object["name"] == "lamp") object.update({{"castshadow", true}, {"castvolumetrics", true}});
    if (object["name"] == "eye") object["visible"] = true;
  }
  menagerie.AddModel("arm", {{"name", "statue"}});
  menagerie.Add({{"name", "ring"}, {"image", "models/picture.json"}, {"parent", 7}, {"attachment", "hand"}});
  menagerie.Add({{"name", "ring"},
                 {"image", "models/picture.json"},
                 {"parent", 1},
                 {"visible", false},
                 {"effects", {{{"file", "effects/shade.json"}}}}});
  menagerie.Write("dust.json",
                  R"({"material": "materials/spark.json", "maxcount": 200, "renderer": [{"name": "sprite"}],
    "emitter": [{"name": "layerimage", "rate": 90}, {"name": "layerimage", "rate": 90}],
    "initializer": [{"name": "lifetimerandom", "min": 9, "max": 9}], "operator": [{"name": "collisionmodel"}]})");
  menagerie.Add(R"({"name": "stays", "particle": "dust.json", "dependencies": [
    {"id": 5, "index": 0, "type": "emitterimage"}, {"id": 7, "index": 1, "type": "emitterimage"},
    {"id": 11, "index": 2, "type": "collisionmodel"}]})"_json);
  menagerie.WriteMaterial("echo", R"({"shader": "genericimage2", "textures": ["_rt_imageLayerComposite_1_a"]})"_json);
  menagerie.Write("echo.json", R"({"material": "materials/echo.json", "width": 8, "height": 8})");
  menagerie.Add({{"name", "stays"}, {"image", "echo.json"}, {"dependencies", {1}}});
  const std::string script =
      inTurn({R"(
    shared.holder = thisScene.createLayer('models/picture.json');
    thisScene.createLayer({text: 'made'});
    thisScene.createLayer({model: thisScene.createModelData({vertexFormat: ['position'],
      vertexBuffer: new Float32Array([0, 0, 0, 9, 0, 0, 0, 9, 0]), material: 'materials/solid.json'})});
    shared.all = thisScene.enumerateLayers().filter(each => each.name != 'script' && each.name != 'stays');
    for (const each of shared.all) if (each != shared.holder && each.name != 'ring') each.setParent(shared.holder);
    shared.counts = [thisScene.getLayerCount()];)",
              "layer('sparks').emitParticles(5); layer('tone').play()",
              "layer('words').text = 'still being laid out'; thisScene.destroyLayer(shared.holder)",
              "for (const each of shared.all) each.origin = new Vec3(1, 2, 3), each.visible = true",
              "const valid = shared.all.filter(engine.isObjectValid).length;"
              "thisLayer.name = [...shared.counts, thisScene.getLayerCount(), valid].join()"});
  menagerie.Add({{"id", 99}, {"name", "script"}, {"visible", {{"value", true}, {"script", script}}}});

  Stage stage(menagerie.Save(), menagerie.Path("cache"));
  stage.frames(4);
  EXPECT_EQ(zadaradud::video::OpenVideoDecoderCount(), 1u);
  EXPECT_NE(stage.scene().particles->ForLayer("sparks"), nullptr);
  stage.frames(5);
  EXPECT_EQ(stage.told(), "19,3,0");
  EXPECT_EQ(zadaradud::video::OpenVideoDecoderCount(), 0u);
  EXPECT_EQ(stage.scene().particles->ForLayer("sparks"), nullptr);
  for (const std::string& line : log.Take())
    EXPECT_TRUE(line[0] == '0' || line.ends_with("layer 1 produced no picture to link")) << line;
}

}  // namespace
}  // namespace wallpapers
