// Layers and bloom that come and go, by real scripts: what they leave behind, and what fails.
#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <nlohmann/json.hpp>
#include <set>
#include <string>
#include <utility>

#include "Runtime/GeneralSettings.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/LayerRegistration.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Texts/TextLayers.h"
#include "Scene/SceneCamera.h"
#include "Scene/ScenePostProcess.h"
#include "Tests/Layers/Stage.h"
#include "Utils/TestFootprint.h"

namespace wallpapers {
namespace {

using nlohmann::json;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using zadaradud::testing::LogCapture;

double allocatedMegabytes() { return static_cast<double>(zadaradud::testing::HeapBytes()) / 1e6; }

std::set<std::string> namesOf(const auto& table) {
  std::set<std::string> names;
  for (const auto& [name, entry] : table) names.insert(name);
  return names;
}

TEST(Layers, TenThousandComeAndGoWithoutFillingTheMemory) {
  LogCapture log;
  const std::string script = R"(
    let made = [], count = 0;
    function make(config) {
      const layer = thisScene.createLayer({name: 'layer ' + count++, origin: new Vec3(-999), color: new Vec3(1, 0.5, 0), ...config});
      made.push(layer);
      return layer;
    }
    export function cursorMove() {
      for (const layer of made.splice(0)) thisScene.destroyLayer(layer);
    }
    export function update(value) {
      if (input.cursorLeftDown) return value;
      const parent = make({image: 'models/card.json'});
      for (let i = 1; i < 250; ++i) {
        const kind = i % 10 == 0 ? {text: 'No. ' + i % 7, pointsize: 4} : {image: i % 7 ? 'models/card.json' : 'models/misty.json'};
        make({...kind, parent: i % 4 ? null : parent});
      }
      return value;
    })";
  const json area{{"id", 1},
                  {"image", "models/util/solidlayer.json"},
                  {"size", "999 999"},
                  {"visible", {{"value", true}, {"script", script}}}};
  const Sketch sketch(json::array({area}).dump(), R"({"ambientcolor": {"user": "colour", "value": "0 0 0"}})");
  Stage stage(sketch);
  const auto afterAThousand = [&] {
    stage.pointer = {.inside = true};
    stage.frames(4);
    EXPECT_EQ(stage.runtime().order->LayerCount(), 251u);
    EXPECT_LE(stage.scene().textures.size(), 2u + 2 * 2 * 24) << "two atlases for each text of two frames";
    // Measured once all of them have gone, and other threads have nothing left to do.
    stage.pointer.buttons = 1;
    stage.runtime().texts->WaitForTextLayout();
    stage.frames(4);
    log.Take();
    return allocatedMegabytes();
  };
  // Now and then the driver takes or returns memory, as the pace of its threads has it. What a layer leaves behind
  // shows in every step. So does the cache of descriptor sets until it is full, with some 100 bytes a layer.
  std::array<double, 9> steps;
  double before = afterAThousand();
  for (double& step : steps) {
    const double now = afterAThousand();
    step = now - std::exchange(before, now);
  }
  std::ranges::sort(steps);
  EXPECT_LT(9 * steps[4], 3) << ::testing::PrintToString(steps);
  EXPECT_THAT(stage.runtime().scripts->scriptErrors(), IsEmpty());
}

TEST(Layers, OneThatDestroysItselfTakesItsEffectsAlongAndLetsTheSceneRest) {
  const LogCapture quiet;
  const json effects = json::parse(R"([{"id": 5, "file": "effects/wash.json"}])");
  const auto doomed = [&](int id, const std::string& script) {
    return json{{"id", id},
                {"image", "models/card.json"},
                {"origin", "80 45 0"},
                {"size", "32 20"},
                {"effects", effects},
                {"visible", {{"value", true}, {"script", R"(
      function vanish() {
        const holder = thisScene.createLayer('models/card.json');
        thisLayer.setParent(holder);
        thisScene.destroyLayer(holder);
        thisLayer.origin = new Vec3(1, 2, 3);
      })" + script}}}};
  };
  const json stays{{"id", 1}, {"image", "models/card.json"}, {"effects", effects}};
  const Stage without(Sketch(json::array({stays}).dump()));
  const Sketch sketch(json{stays, doomed(2, "export function update() { vanish(); return false; }"),
                           doomed(3, "export function cursorDown() { vanish(); }"),
                           doomed(4, "thisScene.on('update', vanish); export function cursorUp() {}")}
                          .dump());
  Stage stage(sketch);
  stage.frames(3);
  EXPECT_NE(stage.runtime().DescribeTimeAdvancingWork(), 0u);
  stage.pointer = {.buttons = 1, .inside = true};
  stage.frames(3);
  EXPECT_THAT(stage.runtime().scripts->scriptErrors(), IsEmpty());
  EXPECT_EQ(stage.runtime().DescribeTimeAdvancingWork(), 0u);
  EXPECT_EQ(namesOf(stage.scene().cameras), namesOf(without.scene().cameras));
  EXPECT_EQ(namesOf(stage.scene().renderTargets), namesOf(without.scene().renderTargets));
}

TEST(Layers, TakeTheBuffersOfTheirEffectsAlongUnlessAnotherLayerNeedsThem) {
  const LogCapture quiet;
  const std::string stays = R"({"id": 1, "image": "models/card.json", "effects": [{"file": "effects/reads.json"}]})";
  const std::string goes = R"({"id": 2, "name": "goes", "image": "models/card.json",
                               "effects": [{"file": "effects/writes.json"}, {"file": "effects/torn.json"}]})";
  const auto targetsAtLast = [](const std::string& objects, const std::string& step) {
    const Sketch sketch(objects, "{}", inTurn({step, "", "thisScene.createLayer('models/card.json')"}));
    sketch.write("effects/reads.json",
                 R"({"name": "Reads", "fbos": [{"name": "common", "format": "rgba8888", "scale": 1}],
      "passes": [{"material": "materials/effects/wash.json", "bind": [{"name": "common", "index": 0}]}]})");
    sketch.write("effects/writes.json",
                 R"({"name": "Writes", "fbos": [{"name": "common", "format": "rgba8888", "scale": 1},
        {"name": "onlyRead", "format": "rgba8888", "scale": 1}, {"name": "idle", "format": "rgba8888", "scale": 1}],
      "passes": [{"material": "materials/effects/wash.json", "target": "common"},
                 {"material": "materials/effects/wash.json", "bind": [{"name": "onlyRead", "index": 0}]}]})");
    sketch.write("effects/torn.json",
                 R"({"name": "Torn", "fbos": [{"name": "inVain", "format": "rgba8888", "scale": 1}],
      "passes": [{"material": "materials/torn.json"}]})");
    sketch.write("materials/torn.json", R"({"passes": [{"shader": "none"}]})");
    Stage stage(sketch);
    stage.frames(6);
    EXPECT_THAT(stage.runtime().scripts->scriptErrors(), IsEmpty());
    return namesOf(stage.scene().renderTargets);
  };
  const std::string destroy = R"(
    const holder = thisScene.createLayer('models/card.json');
    layer('goes').setParent(holder);
    thisScene.destroyLayer(holder);)";
  EXPECT_EQ(targetsAtLast("[" + stays + "," + goes + "]", destroy), targetsAtLast("[" + stays + "]", ""));
}

TEST(Layers, AScriptHearsOfWhatCannotBeMadeAndTheLogOnlyOnce) {
  LogCapture log;
  const Sketch sketch("[]", "{}", R"(
    const said = attempt => { try { attempt(); return 'done'; } catch (error) { return error.message; } };
    export function update(value) {
      const paths = ['models/none.json', 'models/torn.json', 'models/bare.json', 'models/util/composelayer.json',
                     '../outside.json', 'models/card.json'];
      const answers = paths.map(path => said(() => thisScene.createLayer(path)));
      const [outer, inner] = [0, 1].map(() => thisScene.createLayer('models/card.json'));
      inner.setParent(outer);
      answers.push(said(() => outer.setParent(inner)));
      thisLayer.name = JSON.stringify(answers);
      return value;
    })");
  sketch.write("models/torn.json", "{\"material\":");
  sketch.write("models/bare.json", R"({"material": "materials/none.json"})");
  sketch.write("../outside.json", R"({"material": "materials/card.json"})");
  Stage stage(sketch);
  for (int round = 1; round <= 2; ++round) {
    log.Take();
    stage.frames();
    const std::string unable = "Unable to create layer: ";
    EXPECT_THAT(json::parse(stage.told()),
                ElementsAre(unable + "models/none.json", unable + "models/torn.json", unable + "models/bare.json",
                            unable + "models/util/composelayer.json", unable + "../outside.json", "done",
                            "Invalid parent configuration."));
    EXPECT_EQ(stage.runtime().order->LayerCount(), 1u + 3 * round);
  }
  EXPECT_THAT(log.Take(), IsEmpty());
}

TEST(Layers, AreMadeWhileTheSceneIsStillLoading) {
  const LogCapture quiet;
  const Sketch sketch(R"([{"id": 1, "image": "models/card.json"}])", "{}", R"(
    thisScene.on('update', () => {});
    export function init() { thisScene.createLayer('models/misty.json'); })");
  Stage stage(sketch);
  EXPECT_EQ(stage.runtime().order->LayerCount(), 3u);
  stage.frames(2);
  EXPECT_THAT(stage.scene().shaderFailures, IsEmpty());
}

TEST(Layers, HangInAChainDeeperThanTheStack) {
  const LogCapture quiet;
  json chain = json::array();
  for (int id = 100; id < 50'100; ++id) chain.push_back({{"id", id}, {"parent", id - 1}});
  const Sketch sketch(
      chain.dump(), "{}",
      inTurn({"thisScene.createLayer('models/card.json').setParent(thisScene.getLayerByID(50099), true)",
              "const holder = thisScene.createLayer('models/card.json');"
              "thisScene.getLayerByID(100).setParent(holder, true); thisScene.destroyLayer(holder)"}));
  Stage stage(sketch);
  stage.frames(3);
  EXPECT_EQ(stage.runtime().order->LayerCount(), 50'002u);
  stage.frames(2);
  EXPECT_EQ(stage.runtime().order->LayerCount(), 1u);
}

TEST(Bloom, OnAndOffAgainGivesTheTargetsBack) {
  const LogCapture quiet;
  const Sketch sketch("[]", "{}", inTurn({"thisScene.bloom = true", "thisScene.bloom = false"}));
  Stage stage(sketch);
  const std::set<std::string> before = namesOf(stage.scene().renderTargets);
  stage.frames(3);
  EXPECT_EQ(stage.scene().postProcess.size(), 1u);
  EXPECT_NE(namesOf(stage.scene().renderTargets), before);
  stage.frames(2);
  EXPECT_THAT(stage.scene().postProcess, IsEmpty());
  EXPECT_EQ(namesOf(stage.scene().renderTargets), before);
}

TEST(Bloom, InHighDynamicRangeHasAsManyLevelsAsTheSurfaceAllows) {
  LogCapture log;
  const Sketch sketch(R"([{"id": 1, "image": "models/card.json"}])", R"({"hdr": true, "bloom": true})");
  Stage stage(sketch, {.postProcessing = 4});
  const auto steps = [&] { return stage.scene().postProcess.at(0)->steps.size(); };
  const std::size_t small = steps();
  stage.resize(320, 180);
  stage.frames(2);
  EXPECT_EQ(steps(), small + 2) << "one more down, and one more up";
  log.Take();
  stage.resize(300, 170);
  EXPECT_THAT(log.Take(), IsEmpty());
}

}  // namespace
TEST(Camera, OfASceneWithDepthStaysWhereItWasPutWhateverTheZoomAndTheFillMode) {
  const LogCapture quiet;
  const auto view = [](const json& zoom, bool filled) {
    const Sketch sketch("[]", json{{"orthogonalprojection", nullptr}, {"zoom", zoom}}.dump());
    Stage stage(sketch);
    stage.resize(64, 64);
    stage.frames(2);
    if (filled) zadaradud::render::ApplyCameraFillMode(stage.scene(), zadaradud::FillMode::Fit, 64, 64);
    return stage.scene().mainCamera->GetViewProjectionMatrix();
  };
  const zadaradud::Matrix4d authored = view(1, false);
  EXPECT_EQ(view({{"value", 1}, {"script", "export function update() { return 2; }"}}, false), authored);
  EXPECT_EQ(view(1, true), authored);
}

}  // namespace wallpapers
