#include "Runtime/Layers/LayerParents.h"

#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/TestRuntime.h"

namespace zadaradud {
namespace {

class LayerParentsTest : public testing::RuntimeTest {
 protected:
  bool Hang(const char* layer, const char* parent, bool keep = false) {
    return runtime.parents->SetNodeParent(layer, parent, -1, keep);
  }
  void Place(const char* layer, float scale, const Vector3f& angles) {
    runtime.layers->SetNodeScale(layer, {scale, scale, scale});
    runtime.layers->SetNodeRotation(layer, angles);
  }
};

TEST_F(LayerParentsTest, ALayerThatKeepsItsPlaceIsSeenWhereItWas) {
  SceneNode& outer = AddLayer("outer", {10, 20, 1});
  SceneNode& node = AddLayer("layer", {5, -3, 2}, &outer);
  AddLayer("anchored", {70, 10, 0}, &AddLayer("turned", {-4, 9, 0}));
  SceneNode& covering = AddLayer("covering", {100, 50, 0}, &outer);
  covering.SetAbsolute(true);
  covering.SetChildFrame(SceneNode::LocalTransOf({3, 4, 0}, {2, 2, 2}, {0, 0, 1}));
  Place("outer", 2, {0.1f, 0.2f, 0.7f});
  Place("turned", 0.5f, {0, -0.4f, 2});
  Place("anchored", 3, {0, 0, -1});
  runtime.layers->SetNodeAnchorAlignment("anchored", "topleft", {70, 10, 0});
  runtime.layers->SetNodeScale("layer", {-1, 2, 1});
  runtime.layers->SetNodeRotation("layer", {0.3f, 0, 1});

  const Matrix4d seen = node.WorldTrans();
  for (const char* parent : {"anchored", "covering", "", "turned"}) {
    ASSERT_TRUE(Hang("layer", parent, true)) << parent;
    EXPECT_TRUE(Mutated());
    runtime.Tick(0.1);
    EXPECT_EQ(node.Parent()->name, parent);
    EXPECT_TRUE(linalg::IsApprox(node.WorldTrans(), seen, 1e-5)) << parent;
  }
  const Vector3f local = node.Translate();
  EXPECT_TRUE(Hang("layer", "outer"));
  EXPECT_EQ(node.Translate(), local);
}

TEST_F(LayerParentsTest, WhatCannotBeChangesNothing) {
  SceneNode& node = AddLayer("layer");
  AddLayer("child", {}, &node);
  AddLayer("flat");
  Place("flat", 0, {});
  SceneNode outside("outside");
  runtime.nodes->RegisterNode("outside", &outside);
  runtime.nodes->RegisterLayerAlias("alias", "layer");

  for (const char* parent : {"layer", "child", "none", "flat", "outside"})
    EXPECT_FALSE(Hang("layer", parent, true)) << parent;
  EXPECT_FALSE(Hang("alias", "flat"));
  EXPECT_FALSE(Hang("outside", "layer"));
  EXPECT_TRUE(Hang("child", "alias")) << "it hangs there already";
  EXPECT_EQ(node.Parent(), scene.sceneGraph.get());
  EXPECT_FALSE(Mutated());
}

TEST_F(LayerParentsTest, AFourthLevelOfPassingOnGoesToTheRoot) {
  SceneNode* third = nullptr;
  for (const char* name : {"first", "second", "third"}) (third = &AddLayer(name, {}, third))->drawFlags.passthrough = 1;
  SceneNode& group = AddLayer("group");
  EXPECT_TRUE(Hang("group", "third"));
  EXPECT_TRUE(Hang("group", "first"));
  AddLayer("fourth", {}, &group).drawFlags.passthrough = 1;
  EXPECT_TRUE(Hang("group", "second"));
  EXPECT_FALSE(Hang("group", "third"));
  EXPECT_EQ(group.Parent(), scene.sceneGraph.get());
}

TEST_F(LayerParentsTest, AChainDeeperThanTheStackIsMovedAndDestroyed) {
  SceneNode* last = nullptr;
  for (int i = 0; i < 50'000; ++i) last = &AddLayer(std::to_string(i), {1, 0, 0}, last);
  const SceneNode& leaf = AddLayer("leaf");
  AddLayer("made");
  runtime.runtimeLayers->NoteGeneratedLayer("made");

  EXPECT_FALSE(Hang("0", "49999"));
  EXPECT_TRUE(Hang("leaf", "49999", true));
  EXPECT_EQ(leaf.Translate().x(), -50'000);
  EXPECT_TRUE(Hang("0", "made", true));
  std::vector<std::string> removed;
  EXPECT_TRUE(runtime.runtimeLayers->DestroyLayer("made", &removed));
  EXPECT_EQ(removed.size(), 50'002u);
  Mutated();
  runtime.Tick(0.1);
}

}  // namespace
}  // namespace zadaradud
