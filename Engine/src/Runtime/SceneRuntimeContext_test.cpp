#include "Runtime/SceneRuntimeContext.h"

#include <gtest/gtest.h>

#include <thread>

#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Scripts/ScriptedDynamicValue.h"
#include "Runtime/Scripts/TestScripts.h"
#include "Runtime/Settings/LiveValues.h"
#include "Scene/IImageParser.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

// Everything that a context owns points to something else in it.
std::unique_ptr<Scene> LoadedScene() {
  SceneRuntimeBootstrap bootstrap;
  bootstrap.projectProperties = {{"size", RuntimeScalarValue::Float(1)}, {"title", RuntimeScalarValue::String("a")}};
  bootstrap.scriptEngine = std::make_unique<testing::StandInScriptEngine>();

  auto scene = std::make_unique<Scene>();
  scene->runtime = std::make_unique<SceneRuntimeContext>(std::move(bootstrap));
  SceneRuntimeContext& context = *scene->runtime;
  context.AttachScene(scene.get());

  auto node = std::make_shared<SceneNode>("layer");
  context.nodes->RegisterNode("layer", node.get());
  scene->sceneGraph->AppendChild(node);
  DynamicValue* const size = context.properties->FindPropertyValue("size");
  for (int i = 0; i < 3; ++i) {
    ScriptedDynamicValue::Properties properties;
    properties["size"] = std::make_unique<DynamicValue>(1.0f);
    properties["size"]->connect(size, true);
    auto value = std::make_unique<ScriptedDynamicValue>(context, "", ScriptedDynamicValue::Site{.layer = "layer"},
                                                        std::move(properties), DynamicValue(0.0f));
    context.scripts->RegisterScriptedValue(value.get());
    value->connect(size, true);
    context.values->RegisterDynamicValueListener(
        std::move(value),
        [node = node.get()](const DynamicValue& v) {
          node->SetScale({v.getFloat(), 1, 1});
        },
        true);
  }
  context.scripts->StartWaitingScripts();
  return scene;
}

TEST(SceneRuntimeContext, ThousandScenesAreLoadedRunAndDropped) {
  for (int i = 0; i < 1000; ++i) {
    std::unique_ptr<Scene> scene = LoadedScene();
    if (i % 100 != 0) continue;
    std::thread([&scene] {
      scene->runtime->Tick(0.1);
      scene->runtime->properties->PreviewProjectPropertyOverride({{"size", RuntimeScalarValue::Float(3)}});
      EXPECT_EQ(scene->sceneGraph->Children()[0]->Scale().x(), 3);
      if (scene->runtime->DescribeTimeAdvancingWork() != 0) scene.reset();
    }).join();
    EXPECT_EQ(scene, nullptr);
  }
}

TEST(SceneRuntimeContext, ADestroyedLayerStaysUntilTheRenderGraphIsBuiltAnew) {
  SceneRuntimeContext context({});
  auto layer = std::make_shared<SceneNode>();
  const std::weak_ptr<SceneNode> alive = layer;
  context.runtimeLayers->RetireLayer(std::move(layer));
  context.changes->MarkSceneGraphMutated("destroy-layer");
  context.Tick(0.1);
  EXPECT_FALSE(alive.expired());
  EXPECT_TRUE(context.changes->ConsumeSceneGraphMutationFlag());
  EXPECT_FALSE(context.changes->ConsumeSceneGraphMutationFlag());
  EXPECT_FALSE(alive.expired());
  context.Tick(0.1);
  EXPECT_TRUE(alive.expired());
}

TEST(SceneChanges, OnlyWhatChangesThePictureAsksForANewGraph) {
  Scene scene;
  SceneRuntimeContext context({});
  SceneChanges& changes = *context.changes;
  const auto lamp = std::make_shared<SceneNode>(), post = std::make_shared<SceneNode>();
  post->AppendChild(lamp);
  scene.lights.push_back(std::make_unique<SceneLight>());
  scene.lights[0]->node = lamp;
  scene.volumetricsRebuild = [] { return true; };
  context.AttachScene(&scene);

  changes.InvalidateShadowTopology();                  // no shadows
  changes.InvalidateVolumetricVisibility(post.get());  // its light fills no fog
  changes.RequestShownLayerGraph();
  EXPECT_FALSE(changes.ConsumeSceneGraphMutationFlag());

  scene.lights[0]->flags = SceneLight::kCastVolumetrics;
  changes.InvalidateVolumetricVisibility(post.get());
  EXPECT_TRUE(changes.ConsumeSceneGraphMutationFlag());
  EXPECT_TRUE(scene.volumetricsDirty);

  scene.shadows.enabled = true;
  changes.InvalidateShadowTopology();
  EXPECT_TRUE(changes.ConsumeSceneGraphMutationFlag());
  EXPECT_TRUE(scene.shadows.topologyChanged);

  scene.omittedNodes = {lamp};
  post->visible = false;
  changes.RequestShownLayerGraph();
  EXPECT_FALSE(changes.ConsumeSceneGraphMutationFlag());
  post->visible = true;
  changes.RequestShownLayerGraph();
  EXPECT_TRUE(changes.ConsumeSceneGraphMutationFlag());
}

}  // namespace
}  // namespace zadaradud
