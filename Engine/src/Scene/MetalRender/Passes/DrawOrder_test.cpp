#include "Scene/MetalRender/Passes/DrawOrder.h"

#include <gmock/gmock.h>

#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud::metal {
namespace {

using ::testing::ElementsAre;

class DrawOrderTest : public ::testing::Test {
 protected:
  DrawOrderTest() {
    scene.sceneGraph = std::make_shared<SceneNode>("root");
    scene.transparentSorting = true;
    scene.renderTargets["_rt_default"].width = 8;
  }

  SceneNode& addLayer(const std::string& name, float z, unsigned sortClass = 1) {
    auto node = std::make_shared<SceneNode>(name, Vector3f{0, 0, z});
    node->drawFlags.sortClass = sortClass & 3;
    scene.sceneGraph->AppendChild(node);
    scene.transparentOrder.push_back(node);
    return *node;
  }

  ScenePassDescription& draw(SceneNode* owner, const std::string& target = "_rt_default",
                             std::vector<std::string> textures = {}) {
    ScenePassDescription& pass = graph.passes.emplace_back();
    pass.kind = MetalPassKind::Draw;
    pass.owner = owner;
    pass.target = target;
    pass.textures = std::move(textures);
    return pass;
  }

  std::vector<gpu::Load> loads() const {
    std::vector<gpu::Load> found;
    for (const std::size_t pass : graph.order) found.push_back(graph.passes[pass].loadAction);
    return found;
  }

  Scene scene;
  GpuContext gpu;
  SceneTargets targets{gpu};
  CompiledGraph graph;
  DrawOrder order;
};

TEST_F(DrawOrderTest, LayersAreSortedFromTheFarthestToTheNearest) {
  SceneNode& near = addLayer("near", 1);
  SceneNode& overlay = addLayer("overlay", 0, 2);
  SceneNode& far = addLayer("far", -9);
  SceneNode& opaque = addLayer("opaque", 5, 0);
  draw(&near);                     // 0
  draw(&near);                     // 1
  draw(&overlay);                  // 2
  draw(nullptr, "_rt_elsewhere");  // 3: belongs to nobody and stays in its step
  draw(&far);                      // 4
  draw(&opaque);                   // 5
  order.compile(scene, graph, targets);
  EXPECT_THAT(graph.order, ElementsAre(5, 4, 0, 3, 1, 2));
  for (std::size_t step = 0; step < graph.order.size(); ++step) EXPECT_EQ(graph.steps[graph.order[step]], step);
  EXPECT_EQ(scene.transparentOrder[0].lock().get(), &opaque);
  EXPECT_EQ(loads()[0], gpu::Load::Clear);
  EXPECT_EQ(loads()[1], gpu::Load::Load);
}

TEST_F(DrawOrderTest, WhatHangsOnSomethingIsSortedWhereThatPutsIt) {
  const auto holder = std::make_shared<SceneNode>("holder", Vector3f{0, 0, 5});
  scene.sceneGraph->AppendChild(holder);
  SceneNode& hung = addLayer("hung", -1);
  SceneNode& free = addLayer("free", 1);
  holder->AppendChild(scene.sceneGraph->RemoveChild(&hung));
  draw(&hung);  // 0
  draw(&free);  // 1
  order.compile(scene, graph, targets);
  EXPECT_THAT(graph.order, ElementsAre(1, 0));
  holder->SetRotation({0, 3.14159265f, 0});  // the layer goes to the other side of it
  EXPECT_FALSE(order.refresh(scene, graph, targets));
  holder->SetScale({1, 1, -7});
  EXPECT_TRUE(order.refresh(scene, graph, targets));
  EXPECT_THAT(graph.order, ElementsAre(0, 1));
}

TEST_F(DrawOrderTest, OnlyAMoveOfASortedLayerChangesTheOrder) {
  SceneNode& left = addLayer("left", -1);
  SceneNode& right = addLayer("right", 1);
  draw(&left);
  draw(&right);
  order.compile(scene, graph, targets);
  EXPECT_THAT(graph.order, ElementsAre(0, 1));
  EXPECT_FALSE(order.refresh(scene, graph, targets));
  left.SetTranslate({3, 0, -1});
  EXPECT_FALSE(order.refresh(scene, graph, targets)) << "moved sideways";
  left.SetTranslate({3, 0, 2});
  EXPECT_TRUE(order.refresh(scene, graph, targets));
  EXPECT_THAT(graph.order, ElementsAre(1, 0));
  EXPECT_EQ(scene.transparentOrder[0].lock().get(), &right);
}

TEST_F(DrawOrderTest, TurningTheCameraTurnsTheOrder) {
  auto camera = std::make_shared<SceneCamera>();
  auto eye = std::make_shared<SceneNode>();
  camera->AttatchNode(eye);
  scene.mainCamera = camera.get();
  SceneNode& front = addLayer("front", 1);
  SceneNode& back = addLayer("back", -1);
  draw(&front);
  draw(&back);
  order.compile(scene, graph, targets);
  EXPECT_THAT(graph.order, ElementsAre(1, 0));
  eye->SetRotation({0, 3.14159265f, 0});
  EXPECT_TRUE(order.refresh(scene, graph, targets));
  EXPECT_THAT(graph.order, ElementsAre(0, 1));
}

TEST_F(DrawOrderTest, APictureThatIsReadBeforeItIsDrawnIsClearedFirst) {
  SceneNode& writer = addLayer("writer", 0);
  SceneNode& reader = addLayer("reader", -1);
  ScenePassDescription& clear = graph.passes.emplace_back();
  clear.kind = MetalPassKind::Clear;
  clear.target = "_rt_default";
  clear.conditional = true;
  draw(&writer);
  draw(&reader, "_rt_elsewhere", {"_rt_default"});
  order.compile(scene, graph, targets);
  EXPECT_TRUE(graph.passes[0].enabled);
  reader.SetTranslate({0, 0, 1});
  ASSERT_TRUE(order.refresh(scene, graph, targets));
  EXPECT_FALSE(graph.passes[0].enabled);
}

TEST_F(DrawOrderTest, MipmapsAreMadeOnceForEachReader) {
  scene.transparentSorting = false;
  scene.compositeLayers.insert(1);
  scene.renderTargets["_rt_levels"].mipLevels = 4;
  draw(nullptr, "_rt_levels");
  draw(nullptr, "_rt_levels");
  draw(nullptr, "_rt_default", {"_rt_levels"});
  draw(nullptr, "_rt_levels");
  order.compile(scene, graph, targets);
  EXPECT_FALSE(graph.passes[0].generateMipmaps);
  EXPECT_TRUE(graph.passes[1].generateMipmaps);
  EXPECT_TRUE(graph.passes[3].generateMipmaps);
}

TEST_F(DrawOrderTest, WhatIsHiddenBeforeTheFirstLayerKeepsTheOldPicture) {
  scene.clearEnabled = false;
  SceneNode& hidden = addLayer("hidden", -5);
  hidden.visible = false;
  hidden.AddMesh(std::make_shared<SceneMesh>(MeshUpdate::Static));
  scene.omittedNodes.push_back(scene.sceneGraph->Children()[0]);
  SceneNode& shown = addLayer("shown", 0);
  draw(&shown);
  order.compile(scene, graph, targets);
  EXPECT_EQ(loads()[0], gpu::Load::Load);
  hidden.SetTranslate({0, 0, 5});
  ASSERT_TRUE(order.refresh(scene, graph, targets));
  EXPECT_EQ(loads()[0], gpu::Load::DontCare);
}

TEST_F(DrawOrderTest, ASceneWithoutSortingRunsItsPassesAsListed) {
  scene.transparentSorting = false;
  draw(&addLayer("a", 0));
  order.compile(scene, graph, targets);
  EXPECT_TRUE(graph.order.empty());
}

}  // namespace
}  // namespace zadaradud::metal
