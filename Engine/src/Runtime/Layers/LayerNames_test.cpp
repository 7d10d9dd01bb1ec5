#include "Runtime/Layers/LayerNames.h"

#include <gtest/gtest.h>

#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

struct LayerNamesTest : ::testing::Test {
  LayerNamesTest() {
    for (int i = 0; i < 3; ++i) {
      names.DeclareLayerName(keys[i], i < 2 ? "cloud" : "sun");
      context.nodes->RegisterNode(keys[i], &nodes[i]);
    }
  }

  const char* const keys[3] = {"one", "two", "three"};
  SceneNode nodes[3];
  SceneRuntimeContext context{{}};
  LayerNames& names = *context.names;
};

TEST_F(LayerNamesTest, ANameMeansTheFirstLayerThatBearsIt) {
  EXPECT_EQ(names.ResolveScriptLayerName("cloud"), "one");
  EXPECT_EQ(names.ResolveScriptLayerName("two"), "two");
  EXPECT_EQ(names.ResolveScriptLayerName("unknown"), "unknown");

  EXPECT_TRUE(names.RenameLayer("one", "rain"));
  EXPECT_EQ(names.LayerAuthoredName("one"), "rain");
  EXPECT_EQ(names.ResolveScriptLayerName("rain"), "one");
  EXPECT_EQ(names.ResolveScriptLayerName("cloud"), "two");
  EXPECT_EQ(names.ResolveScriptLayerName("one"), "");

  EXPECT_TRUE(names.RenameLayer("three", "rain"));
  EXPECT_EQ(names.ResolveScriptLayerName("rain"), "one");
  EXPECT_TRUE(names.RenameLayer("one", "one"));
  EXPECT_EQ(names.ResolveScriptLayerName("one"), "one");
  EXPECT_EQ(names.ResolveScriptLayerName("rain"), "three");
  EXPECT_FALSE(names.RenameLayer("unknown", "rain"));
}

TEST_F(LayerNamesTest, AnObjectIdLeadsToTheLayerAndItsDocument) {
  names.RegisterLayerId(7, "two");
  names.RegisterLayerId(0, "one");
  names.RegisterLayerId(8, "unknown");
  EXPECT_EQ(names.LayerNameForId(7), "two");
  EXPECT_EQ(names.LayerNameForId(0), "");
  EXPECT_EQ(names.LayerNameForId(8), "");

  EXPECT_EQ(names.InitialLayerConfigJson("two"), "");
  names.SetInitialLayerConfigProvider([](int id) { return std::to_string(id); });
  EXPECT_EQ(names.InitialLayerConfigJson("two"), "7");
  EXPECT_EQ(names.InitialLayerConfigJson("one"), "");
}

}  // namespace
}  // namespace zadaradud
