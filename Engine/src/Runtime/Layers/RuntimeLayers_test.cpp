#include "Runtime/Layers/RuntimeLayers.h"

#include <gmock/gmock.h>

#include <stdexcept>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Layers/LayerNames.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/LayerParents.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Runtime/TestRuntime.h"
#include "Runtime/Texts/TextCards.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

// The loader builds whatever path has an "a" or a "b" as its file's name; other names say what goes wrong.
class RuntimeLayersTest : public testing::RuntimeTest {
 protected:
  RuntimeLayersTest() {
    layers.SetLayerTemplateLoader([this](std::string_view path) { return Load(std::string(path)); });
  }

  bool Load(const std::string& path) {
    loaded.push_back(path);
    if (path == "throws") throw std::runtime_error("out of paint");
    if (path == "compose") layers.ReportUnsupportedLayerTemplate(path);
    if (path == "itself") return !Create(path).empty();
    if (!path.ends_with("/a") && !path.ends_with("7/b") && path != "with effects") return false;
    const auto node = std::make_shared<SceneNode>(std::string(kTemplateLayerPrefix) + path);
    if (path == "with effects") node->SetCamera("own");
    node->AddMesh(std::make_shared<SceneMesh>(MeshUpdate::Static));
    node->mesh->AddMaterial({.constants = {{"g_UserAlpha", 0.5f}}});
    runtime.nodes->RegisterNode(node->name, node.get());
    runtime.cursor->SetNodeCursorTarget(node->name, true, true, true);
    auto value = std::make_unique<DynamicValue>(1.0f);
    speed = value.get();
    runtime.materials->RegisterMaterialConstant(node->mesh->FirstMaterial(), "g_Speed", std::move(value), nullptr);
    layers.RegisterLayerTemplate(path, node, {8, 4});
    return true;
  }
  std::string Create(std::string_view path, std::string_view creator = {}, std::string_view item = {}) {
    return layers.CreateLayerFromTemplate(path, creator, item);
  }
  std::shared_ptr<SceneMaterial> MaterialOf(const std::string& layer) {
    return runtime.nodes->FindNode(layer)->mesh->FirstMaterial();
  }
  void Frame() {
    runtime.Tick(0.1);
    Mutated();
  }

  RuntimeLayers& layers = *runtime.runtimeLayers;
  std::vector<std::string> loaded;
  DynamicValue* speed = nullptr;
};

TEST_F(RuntimeLayersTest, CopiesStandBesideTheirCreatorAndHaveMaterialsOfTheirOwn) {
  SceneNode& group = AddLayer("group");
  AddLayer("creator", {}, &group);
  const std::string first = Create("models\\./a", "creator"), second = Create("models//x/../a");
  EXPECT_EQ(first, "__generated_layer_1:models/a");
  EXPECT_THAT(loaded, ElementsAre("models/a"));
  EXPECT_TRUE(Mutated());
  EXPECT_EQ(runtime.nodes->FindNode(first)->Parent(), &group);
  EXPECT_EQ(runtime.nodes->FindNode(second)->Parent(), scene.sceneGraph.get());
  EXPECT_EQ(runtime.nodes->FindNode(second)->id, 0x50000001);
  EXPECT_EQ(runtime.order->LayerCount(), 4u) << "the template is no layer";
  EXPECT_EQ(runtime.order->LayerNameAt(2), first);
  EXPECT_EQ(runtime.order->LayerIndex(second), 3);
  EXPECT_EQ(runtime.layers->NodeSize(first), (Vector2f{8, 4}));
  EXPECT_TRUE(runtime.cursor->NodeCursorTargetOf(first)->stopsPropagation);

  runtime.layers->SetNodeAlpha(first, 0.25f);
  speed->update(3.0f);
  Frame();
  EXPECT_EQ(runtime.layers->NodeAlpha(second), 0.5f);
  EXPECT_EQ(MaterialOf(second)->constants["g_UserAlpha"], 0.5f);
  EXPECT_EQ(MaterialOf(second)->constants["g_Speed"], 3.0f);
}

TEST_F(RuntimeLayersTest, WorkshopItemsFindTheirOwnFiles) {
  const auto key = [](const std::string& name) { return name.substr(name.find(':') + 1); };
  EXPECT_EQ(Create("models/b", {}, "7x"), "");
  const std::string ofItem = Create("models/b", {}, "7");
  EXPECT_EQ(key(ofItem), "models/workshop/7/b");
  EXPECT_EQ(key(Create("models/b")), "models/b") << "known by its short path since";
  Create("models/a");
  EXPECT_EQ(key(Create("models/a", ofItem)), "models/a");
  Create("models/workshop/7/a");
  EXPECT_EQ(key(Create("models/a", ofItem)), "models/workshop/7/a");
  EXPECT_THAT(loaded, ElementsAre("models/b", "models/workshop/7/b", "models/a", "models/workshop/7/a"));
}

TEST_F(RuntimeLayersTest, WhatFailedIsNeitherTriedNorLoggedAgain) {
  testing::LogCapture log;
  for (int round = 0; round < 2; ++round)
    for (const char* path : {"", ".", "missing", "throws", "compose", "itself", "with effects"})
      EXPECT_EQ(Create(path, "me"), "") << path;
  EXPECT_THAT(loaded, ElementsAre("missing", "throws", "compose", "itself", "with effects"));
  EXPECT_THAT(log.Take(), ElementsAre("1 createLayer: the template of 'throws' could not be built: out of paint",
                                      "0 createLayer unsupported template shape: current=\"me\" template=\"compose\""));
  EXPECT_FALSE(Mutated());
  EXPECT_THAT(scene.sceneGraph->Children(), IsEmpty());
}

TEST_F(RuntimeLayersTest, WhatACopyCannotShowIsBuiltAnew) {
  std::vector<std::string> built;
  layers.SetLayerFactory([&](const std::string& model, std::string_view description, std::string name, int id) {
    built.push_back(model + std::string(description));
    const auto node = std::make_shared<SceneNode>(std::move(name));
    node->id = id;
    runtime.nodes->RegisterNode(node->name, node.get());
    return node;
  });
  AddLayer("creator", {}, &AddLayer("group"));
  EXPECT_TRUE(layers.TemplateCanBeCopied("models/a", {}, {}));
  EXPECT_FALSE(layers.TemplateCanBeCopied("with effects", {}, {}));
  EXPECT_FALSE(layers.TemplateCanBeCopied("missing", {}, {}));
  Create("models/a");
  const std::string made = layers.CreateLayerFromTemplate("models/a", "creator", {}, "{}");
  EXPECT_EQ(runtime.nodes->FindNode(made)->Parent()->name, "group");
  EXPECT_TRUE(layers.DestroyLayer(Create("with effects"), nullptr));
  EXPECT_THAT(built, ElementsAre("models/a{}", "with effects"));
  EXPECT_EQ(layers.CreateLayerFromTemplate("missing", {}, {}, "{}"), "");
}

TEST_F(RuntimeLayersTest, TheLogSaysOnceThatThereAreTooManyTemplates) {
  for (int i = 0; i < 1024; ++i) ASSERT_NE(Create(std::to_string(i) + "/a"), "");
  testing::LogCapture log;
  EXPECT_EQ(Create("more/a"), "");
  EXPECT_EQ(Create("still more/a"), "");
  EXPECT_NE(Create("0/a"), "");
  EXPECT_THAT(log.Take(),
              ElementsAre("1 createLayer: 1024 templates are loaded; 'more/a' and all further ones are refused"));
}

TEST_F(RuntimeLayersTest, ADestroyedLayerTakesAllThatHangsOnItAndWaitsForTheRenderer) {
  const std::string made = Create("models/a");
  AddLayer("loaded", {}, runtime.nodes->FindNode(made));
  AddLayer("other");
  std::weak_ptr<SceneMaterial> tinted;
  DynamicValue* property = nullptr;
  {
    const LiveValues::OfLayer owner(*runtime.values, "loaded");
    const auto material = std::make_shared<SceneMaterial>();
    tinted = material;
    runtime.materials->BindMaterialColor("loaded", {material}, std::make_unique<DynamicValue>(), true);
    runtime.clocks->RegisterSettingClock({.fps = 30, .length = 30, .mode = ScalarAnimationMode::Loop});
    property = runtime.properties->FollowProperty("shared", DynamicValue(2.0f));
  }
  AddValueScript("loaded");
  AddListener("loaded");
  const std::weak_ptr<SceneMaterial> drawn = MaterialOf(made);

  std::vector<std::string> removed;
  EXPECT_FALSE(layers.DestroyLayer("loaded", &removed));
  EXPECT_TRUE(layers.DestroyLayer(made, &removed));
  EXPECT_FALSE(layers.DestroyLayer(made, &removed));
  EXPECT_THAT(removed, ElementsAre(made, "loaded"));
  EXPECT_THAT(TakeLog(), ElementsAre("loaded: destroy", "loaded: destroy"));
  EXPECT_EQ(runtime.order->LayerCount(), 1u);
  EXPECT_EQ(runtime.scripts->sceneScriptCount(), 0u);
  EXPECT_EQ(runtime.DescribeTimeAdvancingWork(), 0u);
  Frame();
  EXPECT_FALSE(drawn.expired());
  Frame();
  EXPECT_TRUE(drawn.expired());
  EXPECT_TRUE(tinted.expired());
  EXPECT_EQ(property->getFloat(), 2);
}

TEST_F(RuntimeLayersTest, ATextWhoseEffectsAreHiddenTakesThemAlongAllTheSame) {
  const auto chain = std::make_shared<SceneImageEffectLayer>("read", "write");
  (scene.cameras["of the effects"] = std::make_shared<SceneCamera>())->effectLayer = chain;
  scene.renderTargets["read"] = scene.renderTargets["write"] = {};
  SceneNode& text = AddLayer("text");
  layers.NoteGeneratedLayer("text");
  runtime.textCards->RegisterTextEffectGate(
      "text", {.effectLayer = chain.get(), .textNode = &text, .compositeCamera = "of the effects"});
  ASSERT_TRUE(chain->bypassed);

  EXPECT_TRUE(layers.DestroyLayer("text", nullptr));
  Frame();
  Frame();
  EXPECT_FALSE(scene.cameras.contains("of the effects"));
  EXPECT_FALSE(scene.renderTargets.contains("read") || scene.renderTargets.contains("write"));
}

TEST_F(RuntimeLayersTest, ScriptsDestroyTheirOwnLayersAndHangNothingOnThemMeanwhile) {
  const std::string byTick = Create("models/a"), byUpdate = Create("models/a");
  AddLayer("child", {}, runtime.nodes->FindNode(byTick));
  AddLayer("other");
  std::string heir;
  AddListener("child").onCall = [&](const std::string& call) {
    layers.DestroyLayer(byTick, nullptr);
    if (call != "destroy") return;
    EXPECT_FALSE(runtime.parents->SetNodeParent("other", "child", -1, false));
    EXPECT_FALSE(runtime.parents->SetNodeParent("child", "other", -1, false));
    heir = Create("models/a", "child");
  };
  AddValueScript(byUpdate).update = [&](const DynamicValue&) {
    layers.DestroyLayer(byUpdate, nullptr);
    return std::make_unique<DynamicValue>(5.0f);
  };
  for (int i = 0; i < 3; ++i) Frame();
  EXPECT_EQ(runtime.order->LayerCount(), 2u);
  EXPECT_EQ(runtime.nodes->FindNode(heir)->Parent(), scene.sceneGraph.get());
  EXPECT_EQ(runtime.scripts->ScriptedValueSlots(), 0u);
}

TEST_F(RuntimeLayersTest, OfManyLayersWithOneNameTheFirstIsFound) {
  std::vector<std::string> made;
  for (int i = 0; i < 40; ++i) runtime.names->RenameLayer(made.emplace_back(Create("models/a")), "spark");
  EXPECT_EQ(runtime.names->ResolveScriptLayerName("spark"), made[0]);
  for (int i = 0; i < 40; i += 2) layers.DestroyLayer(made[i], nullptr);
  runtime.order->SortLayer(made[7], 0);
  runtime.names->RenameLayer(made[39], "last");
  EXPECT_EQ(runtime.names->ResolveScriptLayerName("spark"), made[7]);
  EXPECT_EQ(runtime.order->LayerIndex("last"), 19);
  EXPECT_EQ(runtime.order->LayerNameAt(1), made[1]);
}

}  // namespace
}  // namespace zadaradud
