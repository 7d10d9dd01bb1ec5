#include "Runtime/Layers/LayerOrder.h"

#include <gtest/gtest.h>

#include <memory>

#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

// Layers named by one letter each, and a template between them. All but C hang on the same parent.
struct LayerOrderTest : ::testing::Test {
  LayerOrderTest() {
    for (const char* name : {"A", "B", "__template:T", "C", "D"}) {
      auto node = std::make_shared<SceneNode>(name, Vector3f{1, 2, 3});
      context.nodes->RegisterNode(name, node.get());
      (*name == 'C' ? other : root).AppendChild(std::move(node));
    }
  }

  std::string Order() const {
    std::string order;
    for (std::size_t i = 0; i < context.order->LayerCount(); ++i) order += context.order->LayerNameAt(i);
    return order;
  }
  std::string Drawn() const {
    std::string drawn;
    for (const auto& child : root.Children()) drawn += child->name.back();
    return drawn;
  }

  SceneNode root, other;
  SceneRuntimeContext context{{}};
};

TEST_F(LayerOrderTest, LayersAreSortedWithTheirSiblingsAndTemplatesDoNotCount) {
  const struct {
    const char* layer;
    int index;
    bool moved;
    const char *order, *drawn;
  } steps[] = {
      {"C", 0, true, "CABD", "ABTD"},     {"C", 0, false, "CABD", "ABTD"}, {"A", 9, true, "CBDA", "BTDA"},
      {"A", -3, true, "ACBD", "ABTD"},    {"D", 2, true, "ACDB", "ADBT"},  {"__template:T", 0, false, "ACDB", "ADBT"},
      {"none", 0, false, "ACDB", "ADBT"},
  };
  for (const auto& step : steps) {
    const std::string where = std::string(step.layer) + " to " + std::to_string(step.index);
    EXPECT_EQ(context.order->SortLayer(step.layer, step.index), step.moved) << where;
    EXPECT_EQ(Order(), step.order) << where;
    EXPECT_EQ(Drawn(), step.drawn) << where;
  }
  EXPECT_TRUE(context.changes->ConsumeSceneGraphMutationFlag());
  EXPECT_EQ(context.order->LayerIndex("B"), 3);
  EXPECT_EQ(context.order->LayerIndex("__template:T"), -1);
  EXPECT_EQ(context.order->LayerNameAt(4), "");

  context.nodes->RegisterLayerAlias("last", "B");
  EXPECT_EQ(context.order->LayerIndex("last"), 3);
  context.order->SetLayerOrder({"D", "none", "D", "B"});
  EXPECT_EQ(Order(), "DBAC");
}

TEST_F(LayerOrderTest, ANodeIsSortedAmongItsSiblings) {
  const struct {
    const char* layer;
    int index;
    bool moved;
    const char* drawn;
  } steps[] = {{"D", 3, false, "ABTD"}, {"D", 9, false, "ABTD"}, {"D", -5, true, "DABT"}, {"D", 99, true, "ABTD"}};
  for (const auto& step : steps) {
    EXPECT_EQ(context.order->SortNode(step.layer, step.index), step.moved) << step.index;
    EXPECT_EQ(context.changes->ConsumeSceneGraphMutationFlag(), step.moved);
    EXPECT_EQ(Drawn(), step.drawn);
  }
  EXPECT_EQ(context.order->NodeSiblingIndex("D"), 3);
  EXPECT_EQ(context.order->NodeSiblingIndex("none"), -1);
}

TEST_F(LayerOrderTest, TheAuthorsOrderCountsOnlyWhileItIsSwitchedOn) {
  LayerOrder& order = *context.order;
  EXPECT_EQ(order.NodeSortOrder("A"), 0);
  EXPECT_EQ(order.NodeSortOrder("none"), std::nullopt);
  EXPECT_FALSE(order.SetNodeSortOrder("none", 1));
  EXPECT_TRUE(order.SetNodeSortOrder("A", 3));
  EXPECT_FALSE(context.changes->ConsumeSceneGraphMutationFlag());
  order.customSortActive = true;
  EXPECT_TRUE(order.SetNodeSortOrder("A", 3));
  EXPECT_FALSE(context.changes->ConsumeSceneGraphMutationFlag());
  EXPECT_TRUE(order.SetNodeSortOrder("A", 4));
  EXPECT_TRUE(context.changes->ConsumeSceneGraphMutationFlag());
  EXPECT_EQ(order.NodeSortOrder("A"), 4);
}

}  // namespace
}  // namespace zadaradud
