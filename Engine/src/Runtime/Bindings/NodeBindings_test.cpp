#include "Runtime/Bindings/NodeBindings.h"

#include <gtest/gtest.h>

#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/NodeVec3Animation.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

template <class T>
std::unique_ptr<DynamicValue> Live(T value) {
  return std::make_unique<DynamicValue>(value);
}

TEST(NodeBindings, MoveTheirNodeAndThenLeaveItAlone) {
  SceneRuntimeContext context({});
  NodeBindings& bindings = *context.nodeBindings;
  SceneNode node("", {9, 9, 9}, {2, 2, 2}), child;
  bindings.RegisterNodeTranslate("layer", &node, Live(Vector3f{1, 2, 3}), nullptr);
  bindings.RegisterNodeScale("layer", &node, Live(Vector3f{2, 2, 2}), nullptr);
  bindings.RegisterNodeRotation("layer", &node, Live(Vector3f{0, 0, 1}), nullptr);
  bindings.RegisterNodeRotation("", &child, Live(Vector3f{0, 0, 1}), nullptr);
  EXPECT_EQ(node.Translate(), (Vector3f{1, 2, 3}));
  EXPECT_EQ(node.Scale(), (Vector3f{2, 2, 2}));
  EXPECT_EQ(node.Rotation(), (Vector3f{0, 0, 1}));

  node.UpdateTrans();
  for (int i = 0; i < 100; ++i) {
    context.Tick(0.1);
    ASSERT_FALSE(node.TransDirty());
  }

  // Anchored at its left edge, the layer grows to the right.
  LayerRecord& layer = *context.nodes->FindLayer("layer");
  layer.size = Vector2f{10, 10};
  layer.alignment.anchorText = "left";
  bindings.TransformValue(NodeBindings::Component::Rotate, "layer")->update(Vector3f{});
  bindings.TransformValue(NodeBindings::Component::Scale, "layer")->update(Vector3f{4, 4, 4});
  context.Tick(0.1);
  EXPECT_EQ(node.Translate(), (Vector3f{11, 2, 3}));

  // Whoever writes a bound node is overruled, and a second binding takes the place of the first.
  node.SetTranslate({7, 7, 7});
  bindings.RegisterNodeScale("layer", &node, Live(Vector3f{2, 2, 2}), nullptr);
  context.Tick(0.1);
  EXPECT_EQ(node.Translate(), (Vector3f{1, 2, 3}));
}

TEST(NodeBindings, AnAnimationIsReadWhenItsClockMoved) {
  SceneRuntimeContext context({});
  SceneNode node;
  auto animation = std::make_shared<NodeVec3Animation>();
  animation->clock = std::make_shared<ScalarAnimationPlayback>(ScalarAnimation{.fps = 10});
  animation->offsets = {5, 0, 0};
  context.nodeBindings->RegisterNodeTranslate("layer", &node, Live(Vector3f{}), animation);
  EXPECT_EQ(node.Translate().x(), 5);
  DynamicValue* const value = context.nodeBindings->TransformValue(NodeBindings::Component::Translate, "layer");
  const std::uint64_t version = value->version();
  context.Tick(0.1);
  EXPECT_EQ(value->version(), version);
  animation->clock->frame = 1;
  context.Tick(0.1);
  EXPECT_EQ(value->version(), version + 1);
}

TEST(NodeBindings, ShowingALayerAsksForTheGraphThatItWasLeftOutOf) {
  Scene scene;
  SceneRuntimeContext context({});
  context.AttachScene(&scene);
  const auto node = std::make_shared<SceneNode>();
  scene.omittedNodes = {node};
  context.nodeBindings->RegisterNodeVisibility("layer", node.get(), Live(false));
  EXPECT_FALSE(node->visible);
  DynamicValue* const value = context.nodeBindings->VisibilityValue("layer");

  value->update(true);
  value->update(false);
  context.Tick(0.1);
  EXPECT_FALSE(context.changes->ConsumeSceneGraphMutationFlag());
  value->update(true);
  context.Tick(0.1);
  EXPECT_TRUE(node->visible);
  EXPECT_TRUE(context.changes->ConsumeSceneGraphMutationFlag());

  scene.shadows.enabled = true;
  value->update(false);
  context.Tick(0.1);
  EXPECT_TRUE(scene.shadows.topologyChanged);
  EXPECT_TRUE(context.changes->ConsumeSceneGraphMutationFlag());
}

}  // namespace
}  // namespace zadaradud
