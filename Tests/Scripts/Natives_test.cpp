// The natives on a loaded scene, without a screen.
#include "Scripting/Engine/Natives/Natives.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/inotify.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Texts/TextLayers.h"
#include "Scene/SceneMesh.h"
#include "Scene/SceneNode.h"
#include "Scripting/Engine/ScriptEngineContext.h"
#include "Scripting/Engine/TestHarness.h"
#include "Scripting/Engine/TestPatience.h"
#include "Tests/Scripts/Menagerie.h"

namespace scripts {
namespace {

using namespace zadaradud;
using nlohmann::json;
using ::testing::ElementsAre;
using zadaradud::testing::LogCapture;
using zadaradud::testing::PatientScripts;
using zadaradud::testing::ReadFile;
using zadaradud::testing::WithHarness;

// Calls a script's function with the natives themselves, which no script of a wallpaper gets. Gives its answer, or what
// it threw.
std::string WithTheNatives(Scene* scene, const std::string& function) {
  ScriptEngineContext context(PatientScripts::Limits());
  EXPECT_TRUE(context.EnsureReady());
  JSContext* const js = context.js();
  const ScriptEngineContext::CallScope scope(context, scene ? scene->runtime.get() : nullptr, 0);
  context.currentEntry = LibFn::CursorEvent;
  const ScriptValue called(js, JS_Eval(js, function.c_str(), function.size(), "test", JS_EVAL_TYPE_GLOBAL));
  const ScriptValue natives = NewNatives(js);
  JSValue argument = natives.get();
  ScriptValue answer(js, JS_Call(js, called.get(), JS_UNDEFINED, 1, &argument));
  if (answer.IsException()) answer = {js, JS_GetException(js)};
  return ToText(js, answer.get(), 4000).value_or("");
}

TEST(Natives, SurviveBadArgumentsWithAndWithoutAScene) {
  const std::string script = ReadFile(ZORVANE_TESTS "/Scripts/BadArguments_test.js");
  const LogCapture quiet;
  Menagerie menagerie;
  EXPECT_EQ(WithTheNatives(&menagerie.Load(), script), "109 natives survived");
  menagerie.Advance(0.1, 3);
  EXPECT_EQ(WithTheNatives(nullptr, script), "109 natives survived");
}

TEST(Natives, ReadNumbersAtTheirEdges) {
  Menagerie menagerie;
  EXPECT_EQ(WithTheNatives(&menagerie.Load(), R"((n) => {
    const key = n.resolve('picture'), effect = n.effectAt(key, 0.9), order = (v) => (n.setSortOrder(key, v), n.sortOrder(key));
    const set = (values) => n.setMaterialConstant(effect, 0, 'color', values);
    return JSON.stringify([n.hasNode(), n.layerNameAt(-1), n.layerNameAt(NaN), n.layerById(2 ** 32 + 1), n.effectAt(key, -0.5),
      order(3e10), order(-2.7), order(Infinity), n.sortLayer(key, 5e9), n.layerCount() - n.layerIndex(key),
      set([]), set(Array(17).fill(1)), set([1, NaN, '2']), n.materialConstant(effect, NaN, 'color'),
      n.video(key, 'rate'), n.video(key, 'play'), n.bone(key, 'twist'), n.audio(48)[2].length]);
  })"),
            R"([false,"","","","",2147483647,-2,-2,true,1,false,false,true,[1,0,2],1,0,null,64])");
}

class Scripted : public ::testing::Test {
 protected:
  // The report of tests that are written as a script.
  std::vector<std::string> Run(const std::string& tests, ScriptLimits limits = PatientScripts::Limits()) {
    const PatientScripts patient(std::move(limits));
    menagerie.document["objects"].clear();
    menagerie.AddScript(WithHarness(tests));
    return menagerie.Load().runtime->scripts->scriptErrors();
  }

  LogCapture log;
  Menagerie menagerie;
};

TEST_F(Scripted, EachKindOfSettingHasAnObjectOfItsOwn) {
  const auto tells = [](const std::string& what) { return "export function update() { throw " + what + "; }"; };
  json& objects = menagerie.document["objects"];
  objects[0]["effects"][0]["visible"] = {
      {"value", true}, {"script", tells("`${thisLayer.name}: ${thisObject.name}, ${thisObject.getMaterialCount()}`")}};
  objects[1]["origin"]["script"] = tells("`${thisObject.name}: ${thisObject.getAnimation().frameCount}`");
  objects[6]["animationlayers"][0]["blend"] = {{"value", 1},
                                               {"script", tells("`${thisLayer.name}: ${thisObject.name}`")}};
  const PatientScripts patient;
  EXPECT_THAT(menagerie.Load().runtime->scripts->scriptErrors(),
              ElementsAre("update: picture: shade, 1", "update: mover: 20", "update: arm: rest"));
}

TEST_F(Scripted, AModelIsReplacedOutsideUpdate) {
  EXPECT_THAT(Run(R"(
    let layer;
    export function init() {
      const model = thisScene.createModelData(
          {vertexBuffer: new Float32Array(9), vertexFormat: ['position'], material: 'materials/solid.json'});
      layer = thisScene.createLayer(model);
      model.replaceData({vertexBuffer: new Float32Array([0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 0, 0, 7, 0, 0, 0, 3, 0])});
    }
    test('size', () => expect(layer.size, new Vec2(7, 3)));)"),
              ElementsAre("update: tests passed"));
}

TEST_F(Scripted, AModelOfAMillionVerticesArrivesByteForByte) {
  constexpr std::size_t kFloats = 3'000'000, kPeriod = 1009;
  ASSERT_THAT(Run(R"(test('large', () => {
    const vertices = new Float32Array(3000001).subarray(1);
    for (let i = 0; i < 1009; ++i) vertices[i] = i / 7 - 50;
    for (let done = 1009; done < vertices.length; done *= 2) vertices.copyWithin(done, 0, done);
    const model = thisScene.createModelData({vertexBuffer: vertices, vertexFormat: ['position'], material: 'materials/solid.json'});
    vertices.fill(0);
    thisScene.createLayer(model);
  });)"),
              ElementsAre("update: tests passed"));

  SceneRuntimeContext& runtime = *menagerie.scene->runtime;
  const SceneVertexArray& arrived =
      runtime.nodes->FindNode(runtime.order->LayerNameAt(1))->mesh->submeshes->at(0).vertexArrays.at(0);
  std::vector<float> expected(kFloats);
  for (std::size_t i = 0; i < kFloats; ++i) expected[i] = static_cast<float>(double(i % kPeriod) / 7 - 50);
  ASSERT_EQ(arrived.VertexCount(), kFloats / 3);
  EXPECT_EQ(std::memcmp(arrived.Data().data(), expected.data(), kFloats * sizeof(float)), 0);
}

TEST_F(Scripted, WhatLiesOutsideTheirMemoryIsLimitedToo) {
  ScriptLimits limits = PatientScripts::Limits();
  limits.madeLayers = 3;
  limits.modelBytes = 1 << 20;
  limits.textBytes = 200;
  EXPECT_THAT(Run(R"(
    const newModel = () => thisScene.createModelData(
        {vertexBuffer: new Float32Array(150000), vertexFormat: ['position'], material: 'materials/solid.json'});
    test('layers', () => {
      const first = thisScene.createLayer('models/picture.json');
      thisScene.createLayer({text: 'below', parent: first});
      const last = thisScene.createLayer({text: 'x'.repeat(100)});
      expectThrows(() => thisScene.createLayer('models/picture.json'), 'Error: Unable to create layer: models/picture.json');
      expectThrows(() => thisScene.createLayer({text: ''}), 'Error: Unable to create text layer');
      last.text = last.name = 'x'.repeat(1e6);
      expect([last.text.length, last.name.length], [195, 4096]);
      thisScene.destroyLayer(first);
      expectThrows(() => thisScene.createLayer({text: 'no room'}), 'Error: Unable to create text layer');
      last.text = '';
      thisScene.destroyLayer(thisScene.createLayer({text: 'room again'}));
    });
    test('models', () => {
      const model = newModel(), layer = thisScene.createLayer(model);
      thisScene.destroyModelData(model.toConfigString());
      const heir = thisScene.createLayer(model);
      thisScene.destroyLayer(layer);
      expectThrows(newModel, 'SyntaxError: Too much model data');
      thisScene.destroyLayer(heir);
      newModel();
    });)",
                  limits),
              ElementsAre("update: tests passed"));
}

TEST_F(Scripted, TenThousandLayersAreTheMost) {
  EXPECT_THAT(Run(R"(test('layers', () => {
    for (let i = 0; i < 10000; ++i) thisScene.createLayer('models/picture.json');
    expectThrows(() => thisScene.createLayer('models/picture.json'), 'Error: Unable to create layer: models/picture.json');
  });)"),
              ElementsAre("update: tests passed"));
}

TEST_F(Scripted, NoPathLeadsOutOfTheWallpaper) {
  const zadaradud::testing::TemporaryFolder outside;
  const std::string file = outside.Write("secret.json", "{}"), beside = outside.path().filename();
  const int watch = inotify_init1(IN_NONBLOCK);
  ASSERT_GE(inotify_add_watch(watch, file.c_str(), IN_OPEN), 0);
  const auto opened = [watch] {
    inotify_event events[16];
    return read(watch, events, sizeof events) > 0;
  };

  const json roads = {file, "/" + file, "../" + beside + "/secret.json", "models/../../.." + file};
  EXPECT_THAT(Run("const roads = " + roads.dump() + R"(;
    const fails = (work) => { try { work(); } catch { return true; } return false; };
    const shape = {vertexBuffer: new Float32Array(9), vertexFormat: ['position']};
    for (const road of roads) {
      test(road, () => {
        expect(fails(() => thisScene.createLayer(road)), true);
        expect(fails(() => thisScene.createModelData({...shape, material: road})), true);
        thisScene.createLayer({text: 'a', font: road});
        thisScene.createLayer({text: 'b'}).font = road;
      });
    })"),
              ElementsAre("update: tests passed"));
  menagerie.Advance(0.1);
  menagerie.scene->runtime->texts->WaitForTextLayout();
  EXPECT_FALSE(opened());
  ReadFile(file);
  EXPECT_TRUE(opened());
  close(watch);
}

TEST_F(Scripted, NamesThatLeadNowhereDoNotFillTheLog) {
  EXPECT_THAT(Run(R"(test('names', () => {
    const text = thisScene.createLayer({text: ''}), shape = {vertexBuffer: new Float32Array(9), vertexFormat: ['position']};
    thisScene.createLayer('models/picture.json');
    for (let i = 0; i < 50; ++i) {
      try { thisScene.createLayer(i + '.json'); } catch {}
      try { thisScene.createModelData({...shape, material: i + '.json'}); } catch {}
      text.font = i + '.ttf';
    }
    thisScene.createLayer('models/picture.json');
  });)"),
              ElementsAre("update: tests passed"));
  const std::vector<std::string> lines = log.Take();
  EXPECT_LT(std::ranges::count(lines, '1', [](const std::string& line) { return line[0]; }), 25) << lines.end()[-2];
  EXPECT_THAT(lines, ::testing::Contains("1 more errors of this kind are not logged"));
}

}  // namespace
}  // namespace scripts
