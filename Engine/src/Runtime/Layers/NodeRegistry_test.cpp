#include "Runtime/Layers/NodeRegistry.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

void ExpectAt(const SceneNode& node, const Vector3f& place) {
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(node.Translate()[i], place[i], 1e-3) << "component " << i;
}

TEST(NodeRegistry, ANameKeepsItsRankWhenItGetsAnotherNode) {
  SceneRuntimeContext context({});
  NodeRegistry& nodes = *context.nodes;
  SceneNode first, second("", {1, 2, 3}, {2, 2, 2}), other;
  nodes.RegisterNode("", &first);
  nodes.RegisterNode("layer", nullptr);
  EXPECT_FALSE(nodes.HasNodeNamed("layer"));

  nodes.RegisterNode("layer", &first);
  nodes.RegisterNode("other", &other);
  LayerRecord* const layer = nodes.FindLayer("layer");
  layer->alignment.anchorText = "top";
  nodes.RegisterNode("layer", &first);
  EXPECT_EQ(layer->alignment.anchorText, "top");

  nodes.RegisterNode("layer", &second);
  EXPECT_EQ(nodes.FindLayer("layer"), layer);
  EXPECT_EQ(layer->node, &second);
  EXPECT_EQ(layer->alignment.anchorText, "");
  EXPECT_EQ(layer->alignment.authoredOrigin, (Vector3f{1, 2, 3}));
  EXPECT_EQ(context.order->NodeRank("layer"), 0u);
  EXPECT_EQ(context.order->NodeRank("other"), 1u);
  EXPECT_EQ(context.order->NodeRank("none"), std::nullopt);
}

TEST(NodeRegistry, AnAliasLeadsOneStep) {
  SceneRuntimeContext context({});
  NodeRegistry& nodes = *context.nodes;
  SceneNode node;
  nodes.RegisterNode("layer", &node);
  nodes.RegisterLayerAlias("alias", "layer");
  nodes.RegisterLayerAlias("alias", "elsewhere");
  nodes.RegisterLayerAlias("layer", "elsewhere");
  nodes.RegisterLayerAlias("alias of alias", "alias");
  EXPECT_EQ(nodes.ResolveLayerName("alias"), "layer");
  EXPECT_EQ(nodes.ResolveLayerName("layer"), "layer");
  EXPECT_EQ(nodes.ResolveLayerName("alias of alias"), "alias");
  EXPECT_EQ(nodes.ResolveLayerName("unknown"), "unknown");
}

TEST(LayerRecord, TheAnchorStaysWhileTheLayerIsScaledAndTurned) {
  SceneRuntimeContext context({});
  SceneNode node;
  context.layers->RegisterNodeSize("layer", {100, 50});  // before the layer has a node
  context.nodes->RegisterNode("layer", &node);
  LayerRecord& layer = *context.nodes->FindLayer("layer");
  layer.alignment.anchorText = "topleft";
  layer.alignment.authoredOrigin = {10, 20, 0};
  layer.alignment.originIsAnchor = true;
  ApplyAnchoredTransform(layer);
  ExpectAt(node, {60, -5, 0});

  layer.alignment.scale = {2, 2, 1};
  layer.alignment.dirty = true;
  ApplyAnchoredTransform(layer);
  ExpectAt(node, {110, -30, 0});

  node.SetRotation({0, 0, static_cast<float>(M_PI / 2)});
  ApplyAnchoredTransform(layer);
  ExpectAt(node, {60, 120, 0});

  const Vector3f angles{0.3f, -0.8f, 1.9f};
  node.SetRotation(angles);
  ApplyAnchoredTransform(layer);
  const Matrix4d turn = SceneNode::LocalTransOf({10, 20, 0}, {1, 1, 1}, angles);
  const Vector4d centre = turn * Vector4d{100, -50, 0, 1};
  ExpectAt(node, {static_cast<float>(centre.x()), static_cast<float>(centre.y()), static_cast<float>(centre.z())});

  // Where the origin is the centre, only a change of the scale since then moves it.
  layer.alignment.originIsAnchor = false;
  node.SetRotation({});
  ApplyAnchoredTransform(layer);
  ExpectAt(node, {60, -5, 0});
  context.layers->RegisterNodeSize("layer", {200, 50});
  ExpectAt(node, {110, -5, 0});
}

}  // namespace
}  // namespace zadaradud
