#include "Runtime/Layers/EffectCards.h"

#include <gtest/gtest.h>

#include <map>

#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

TEST(EffectCards, TheResultOfTheEffectsIsDrawnWhereTheLayerIs) {
  SceneRuntimeContext context({});
  SceneNode first, second("", {1, 2, 3}, {2, 2, 2}, {0, 0, 1});
  SceneImageEffectLayer effects("a", "b");
  context.cards->RegisterNodeEffectFinal("layer", &first, &effects, {});
  context.nodes->RegisterNode("layer", &second);
  second.drawOffset = {10, 0, 0};
  context.Tick(0.1);

  SceneNode& card = effects.FinalNode();
  Matrix4d place = second.WorldTrans();
  place(0, 3) += 10;
  EXPECT_EQ(card.renderOverride, place);
  EXPECT_EQ(card.Translate(), second.Translate());
  EXPECT_EQ(card.Scale(), second.Scale());
  EXPECT_EQ(card.Rotation(), second.Rotation());

  card.UpdateTrans();
  context.Tick(0.1);
  EXPECT_FALSE(card.TransDirty());
}

TEST(EffectCards, APassthroughCardIsLaidOutWhenItsNodeMovedVisibly) {
  SceneRuntimeContext context({});
  auto node = std::make_shared<SceneNode>();
  node->AddMesh(std::make_shared<SceneMesh>(MeshUpdate::Growing));
  int layouts = 0;
  context.cards->RegisterPassthroughCard(
      node, node->mesh, [&](SceneMesh&, const Matrix4d&, const Vector2f&) { ++layouts; }, node->WorldTrans());

  node->SetTranslate({5e-7f, 0, 0});
  context.Tick(0.1);
  EXPECT_EQ(layouts, 0);
  context.cards->RefreshPassthroughCardFraming();
  EXPECT_EQ(layouts, 1);
  node->SetTranslate({5, 0, 0});
  context.Tick(0.1);
  context.Tick(0.1);
  EXPECT_EQ(layouts, 2);
  EXPECT_EQ(node->mesh->Revision(), 2u);
  EXPECT_FALSE(context.changes->ConsumeSceneGraphMutationFlag());

  node.reset();
  context.cards->RefreshPassthroughCardFraming();
  EXPECT_EQ(layouts, 2);
}

TEST(EffectCards, APassthroughCardIsLaidOutWhenTheCameraMovedUnlessItIsStatic) {
  Scene scene;
  SceneCamera camera;
  camera.AttatchNode(std::make_shared<SceneNode>());
  scene.mainCamera = &camera;
  SceneRuntimeContext context({});
  context.AttachScene(&scene);
  std::map<MeshUpdate, int> layouts;
  std::vector<std::shared_ptr<SceneNode>> nodes;
  for (const MeshUpdate update : {MeshUpdate::Static, MeshUpdate::Growing}) {
    const auto& node = nodes.emplace_back(std::make_shared<SceneNode>());
    node->AddMesh(std::make_shared<SceneMesh>(update));
    context.cards->RegisterPassthroughCard(
        node, node->mesh, [&layouts, update](SceneMesh&, const Matrix4d&, const Vector2f&) { ++layouts[update]; },
        node->WorldTrans());
  }
  context.cards->ApplyPassthroughCards(false);
  layouts.clear();
  context.cards->ApplyPassthroughCards(false);
  EXPECT_TRUE(layouts.empty());
  camera.Node()->SetTranslate({1, 0, 0});
  context.cards->ApplyPassthroughCards(false);
  EXPECT_EQ(layouts, (std::map<MeshUpdate, int>{{MeshUpdate::Growing, 1}}));
}

TEST(EffectCards, AnEffectFollowsItsSetting) {
  SceneRuntimeContext context({});
  const auto effect = std::make_shared<SceneImageEffect>();
  context.cards->RegisterEffectVisibility(effect, std::make_unique<DynamicValue>(false));
  EXPECT_FALSE(effect->visible);
  EXPECT_FALSE(context.changes->ConsumeSceneGraphMutationFlag());
  DynamicValue* const value = context.cards->EffectVisibilityValue(effect.get());
  value->update(false);
  EXPECT_FALSE(context.changes->ConsumeSceneGraphMutationFlag());
  value->update(true);
  EXPECT_TRUE(effect->visible);
  EXPECT_TRUE(context.changes->ConsumeSceneGraphMutationFlag());
}

}  // namespace
}  // namespace zadaradud
