#include "Scene/Parse/WPSceneParser.h"

#include <gmock/gmock.h>

#include <cstdio>
#include <nlohmann/json.hpp>
#include <random>

#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/PostProcessing/ColourOptions.h"
#include "Scene/Parse/TestWallpaper.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"
#include "Scene/ScenePostProcess.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using testing::LogCapture;
using testing::TestWallpaper;

const std::string kGarden = ZORVANE_TESTS "/Fixtures/garden";

std::string OutputOf(const std::string& command) {
  std::string output;
  FILE* const pipe = popen(command.c_str(), "r");
  for (char buffer[4096]; const std::size_t size = std::fread(buffer, 1, sizeof buffer, pipe);)
    output.append(buffer, size);
  pclose(pipe);
  return output;
}

class SceneText {
 public:
  explicit SceneText(const Scene& scene) {
    const auto [width, height] = scene.sceneSize;
    Line("canvas", {static_cast<float>(width), static_cast<float>(height), scene.clearColor.x(), scene.clearColor.y(),
                    scene.clearColor.z()});
    for (const char* name : {"_rt_default", "_rt_4FrameBuffer", "_rt_8FrameBuffer", "_rt_Bloom"}) {
      const SceneRenderTarget& target = scene.renderTargets.at(name);
      Line(std::string("target ") + name, {static_cast<float>(target.width), static_cast<float>(target.height)});
    }
    for (const char* name : {"effect", "global", "fullscreen"}) {
      const SceneCamera& camera = *scene.cameras.at(name);
      const Vector3f& place = camera.Node()->Translate();
      Line(std::string("camera ") + name, {static_cast<float>(camera.projection.width),
                                           static_cast<float>(camera.projection.height), place.x(), place.y()});
    }
    Layers(*scene.sceneGraph, 1);
  }

  std::string text;

 private:
  void Layers(const SceneNode& parent, std::size_t depth) {
    for (const auto& node : parent.Children()) {
      if (node->name.empty()) continue;  // a camera of the scene's own
      const Vector3f& place = node->Translate();
      Line(std::string(depth, '-') + " " + node->name, {place.x(), place.y(), place.z()});
      text.insert(text.size() - 1, node->visible ? " shown" : " hidden");
      Layers(*node, depth + 1);
    }
  }

  void Line(const std::string& name, std::initializer_list<float> numbers) {
    text += name;
    for (const float number : numbers) {
      char buffer[32];
      std::snprintf(buffer, sizeof buffer, " %g", static_cast<double>(number));
      text += buffer;
    }
    text += '\n';
  }
};

TEST(WPSceneParser, BecomesWhatAnIndependentReadingOfTheFilesExpects) {
  for (const std::string& folder : {kGarden, std::string(ZORVANE_TESTS "/../Examples/northern-lake")}) {
    TestWallpaper wallpaper(folder);
    const json project = json::parse(testing::ReadFile(folder + "/project.json"));
    for (const auto& [name, property] : project["general"]["properties"].items()) {
      const json& value = property["value"];
      wallpaper.properties[name] = value.is_boolean()  ? RuntimeScalarValue::Bool(value)
                                   : value.is_number() ? RuntimeScalarValue::Float(value)
                                                       : RuntimeScalarValue::String(value);
    }
    const std::shared_ptr<Scene> scene = wallpaper.Parse();
    ASSERT_TRUE(scene);
    EXPECT_EQ(SceneText(*scene).text,
              OutputOf("python3 '" ZORVANE_TESTS "/Fixtures/expect_scene.py' '" + folder + "'"));
    EXPECT_THAT(scene->shaderFailures, ElementsAre());
  }
}

TEST(WPSceneParser, OneBrokenObjectCostsOnlyItself) {
  TestWallpaper garden(kGarden);
  LogCapture log;
  const std::shared_ptr<Scene> scene = garden.Parse();
  ASSERT_TRUE(scene);
  EXPECT_THAT(log.Take(), Contains("1 object 11 (Torn) could not be built"));
  ASSERT_EQ(scene->missingFiles.size(), 1u);
  EXPECT_EQ(scene->missingFiles[0].objectId, 11);
  EXPECT_EQ(scene->missingFiles[0].layer, "Torn");
}

TEST(WPSceneParser, AHiddenPictureIsBuiltForEveryLayerThatMayShowIt) {
  const LogCapture quiet;
  const std::pair<const char*, bool> readers[] = {
      {R"("text": "t")", true},
      {R"("shape": "quad")", true},
      {R"("shape": "quad", "visible": false)", false},
      {R"("image": "models/leaf.json", "visible": false)", false},
      {R"("image": "models/leaf.json", "visible": false, "alpha": {"value": 1, "script": "let shown;"})", true},
  };
  for (const auto& [reader, built] : readers) {
    TestWallpaper garden(kGarden);
    const auto scene = garden.Parse(std::string(R"({"general": {"bloom": false, "camerafade": false}, "objects": [
        {"id": 9, "name": "Source", "image": "models/leaf.json", "visible": false},
        {"id": 2, "effects": [{"file": "effects/mirror.json"}], )") +
                                    reader + "}]}");
    EXPECT_EQ(scene->runtime->nodes->FindNode("Source")->mesh != nullptr, built) << reader;
  }
}

TEST(WPSceneParser, NamesAnObjectThatHasNoId) {
  TestWallpaper garden(kGarden);
  LogCapture log;
  EXPECT_TRUE(garden.Parse(R"({"objects": [{"id": "7", "name": "Lost", "image": "models/leaf.json"}]})"));
  EXPECT_THAT(log.Take(), Contains("1 object 0 (Lost) is left out: its id is missing or no whole number"));
}

TEST(WPSceneParser, SaysWhyADocumentIsNoScene) {
  TestWallpaper garden(kGarden);
  constexpr const char* kNoObject = "1 the scene file is not a JSON document with an object at its top";
  constexpr const char* kNoList = "1 the scene file has no list of objects";
  const std::pair<std::string, const char*> cases[] = {{"", kNoObject},
                                                       {"[]", kNoObject},
                                                       {std::string(100'000, '['), kNoObject},
                                                       {"{}", kNoList},
                                                       {R"({"objects": "none"})", kNoList}};
  for (const auto& [document, line] : cases) {
    LogCapture log;
    EXPECT_FALSE(garden.Parse(document));
    EXPECT_THAT(log.Take(), Contains(line));
  }
}

TEST(WPSceneParser, ChangedPropertiesReachTheLayersAndTheBorder) {
  TestWallpaper garden(kGarden);
  garden.properties = {{"leaves", RuntimeScalarValue::Bool(false)},
                       {"schemecolor", RuntimeScalarValue::String("1 0 0")}};
  const std::shared_ptr<Scene> scene = garden.Parse();
  ASSERT_TRUE(scene);
  const auto tree = std::ranges::find(scene->sceneGraph->Children(), "__we_layer_4", &SceneNode::name);
  ASSERT_NE(tree, scene->sceneGraph->Children().end());
  EXPECT_FALSE((*tree)->visible);
  EXPECT_EQ(scene->borderColor, (Vector3f{1, 0, 0}));

  garden.properties["leaves"] = RuntimeScalarValue::Bool(true);
  garden.properties["schemecolor"] = RuntimeScalarValue::String("0 0 1");
  scene->runtime->properties->ApplyProjectProperties(garden.properties);
  scene->runtime->Tick(0.016);
  EXPECT_TRUE((*tree)->visible);
  EXPECT_EQ(scene->borderColor, (Vector3f{0, 0, 1}));
}

TEST(WPSceneParser, FogFollowsItsProperty) {
  TestWallpaper garden(kGarden);
  garden.properties["fog"] = RuntimeScalarValue::Float(5);
  const std::shared_ptr<Scene> scene = garden.Parse(R"({"objects": [{"id": 1, "image": "models/leaf.json"}], "general":
      {"fogdistance": true, "fogdistancestart": 1, "fogdistanceend": {"user": "fog", "value": 3}}})");
  ASSERT_TRUE(scene);
  const SceneMaterial& leaf = *scene->sceneGraph->Children().back()->mesh->FirstMaterial();
  const auto fog = [&leaf] { return leaf.constants.at("g_FogDistanceParams"); };
  EXPECT_EQ(fog(), (ShaderValue{1, 4, 0, 1}));

  garden.properties["fog"] = RuntimeScalarValue::Float(10);
  scene->runtime->properties->ApplyProjectProperties(garden.properties);
  scene->runtime->Tick(0.016);
  EXPECT_EQ(fog(), (ShaderValue{1, 9, 0, 1}));
}

TEST(WPSceneParser, QualityAndZoomDecideTheTargets) {
  struct Case {
    const char* general;
    std::uint32_t postProcessing;
    int width, quarter, mips;
    TextureFormat format;
  };
  const Case cases[] = {
      {R"({"zoom": 2})", 2, 960, 240, 10, TextureFormat::Rgba8},
      {R"({"zoom": -1, "hdr": true, "bloom": true})", 4, 1920, 480, 11, TextureFormat::Rgba16f},
      {R"({"hdr": true, "bloom": true})", 3, 1920, 480, 11, TextureFormat::Rgba8},
      {R"({"zoom": 4, "orthogonalprojection": {"width": 3, "height": 3}})", 0, 1, 1, 1, TextureFormat::Rgba8},
  };
  for (const Case& c : cases) {
    TestWallpaper garden(kGarden);
    garden.request.quality.postProcessing = c.postProcessing;
    const auto scene = garden.Parse(std::string(R"({"objects": [], "general": )") + c.general + "}");
    ASSERT_TRUE(scene) << c.general;
    const SceneRenderTarget& output = scene->renderTargets.at("_rt_default");
    EXPECT_EQ(output.width, c.width) << c.general;
    EXPECT_EQ(output.format, c.format) << c.general;
    EXPECT_EQ(scene->renderTargets.at("_rt_4FrameBuffer").width, c.quarter) << c.general;
    EXPECT_EQ(scene->renderTargets.at("_rt_MipMappedFrameBuffer").mipLevels, static_cast<std::uint32_t>(c.mips));
  }
}

TEST(WPSceneParser, ColourOptionsAddTheirPassOnlyWhenTheyChangeThePicture) {
  const auto parse = [](const std::string& folder, float hue) {
    TestWallpaper wallpaper(folder);
    wallpaper.request.userOptions.colorEnabled = true;
    wallpaper.request.userOptions.hueShift = hue;
    return wallpaper.Parse(R"({"objects": [], "general": {"camerafade": false}})");
  };
  EXPECT_EQ(parse(kGarden, 50)->postProcess.size(), 0u);
  const auto shifted = parse(kGarden, 60);
  EXPECT_EQ(shifted->postProcess.size(), 1u);
  EXPECT_TRUE(shifted->renderTargets.contains("_rt_ccsimple"));

  // A slider that moves while the scene runs gives what a scene loaded with it has.
  const auto sliders = [](const Scene& scene) {
    const auto& pass = std::get<ScenePostProcessPass>(scene.postProcess.at(0)->steps.at(0));
    return pass.node->mesh->FirstMaterial()->constants.at("g_Params");
  };
  WeUserOptions moved;
  moved.hueShift = 80;
  UpdateColourOptions(*shifted, moved);
  EXPECT_EQ(sliders(*shifted), sliders(*parse(kGarden, 80)));
  EXPECT_NE(sliders(*shifted), sliders(*parse(kGarden, 60)));

  testing::TemporaryFolder damaged;
  damaged.Write("materials/util/ccsimple.json", "{}");
  const auto plain = parse(damaged.path().string(), 60);
  EXPECT_EQ(plain->postProcess.size(), 0u);
  EXPECT_FALSE(plain->renderTargets.contains("_rt_ccsimple"));
}

// Run it under the address sanitizer, and with other values for --gtest_random_seed to see other damage.
TEST(WPSceneParser, DamagedDocumentsGiveASceneOrAReason) {
  TestWallpaper garden(kGarden);
  const testing::TemporaryFolder programs;
  garden.vfs.Mount("/cache", fs::CreatePhysicalFs(programs.path().string(), true), "cache");
  garden.request.sceneId = "garden";  // nothing is cached for a scene without a name
  const std::string whole = testing::ReadFile(kGarden + "/scene.json");
  std::mt19937 random(static_cast<unsigned>(GTEST_FLAG_GET(random_seed)));
  const auto below = [&random](std::size_t limit) { return random() % limit; };
  const json values[] = {nullptr,        true,           -1, 1e300, 4294967296, "", "1 2 3", json::array(),
                         json::object(), {{"user", "x"}}};

  LogCapture log;
  int scenes = 0;
  for (int round = 0; round < 1000; ++round) {
    json document = json::parse(whole);
    for (std::size_t change = 0; change <= below(4); ++change) {
      json* at = &document;
      while (at->is_structured() && !at->empty() && below(5) != 0) at = &*std::next(at->begin(), below(at->size()));
      *at = below(3) == 0 ? document["objects"] : values[below(std::size(values))];
      if (!document.is_object() || !document["objects"].is_array()) break;
    }
    const std::shared_ptr<Scene> scene = garden.Parse(document.dump());
    scenes += scene != nullptr;
    const std::vector<std::string> lines = log.Take();
    if (scene && scene->runtime) scene->runtime->Tick(0.016);
    if (!scene) {
      EXPECT_THAT(lines, Contains(HasSubstr("the scene file")));
    }
  }
  EXPECT_GT(scenes, 300);
}

}  // namespace
}  // namespace zadaradud
