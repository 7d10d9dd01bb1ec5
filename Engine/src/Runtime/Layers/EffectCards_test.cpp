#include "Runtime/Layers/EffectCards.h"

#include <gtest/gtest.h>

#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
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
