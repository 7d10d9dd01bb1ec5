#include "Runtime/Layers/LayerTransforms.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/Bindings/NodeBindings.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Events/HostInput.h"
#include "Runtime/Layers/EffectCards.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/TextScreenAnchor.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

constexpr float kQuarter = static_cast<float>(M_PI / 2);

// A picture of 100 x 50 around its node.
std::shared_ptr<SceneMesh> Quad(MeshUpdate update) {
  auto mesh = std::make_shared<SceneMesh>(update);
  SceneVertexArray vertices({{"a_TexCoord", VertexType::Float2}, {"a_Position", VertexType::Float3, true}}, 4);
  for (const auto& [x, y] : {std::pair{-1, -1}, {-1, 1}, {1, -1}, {1, 1}}) {
    const float vertex[] = {x * 0.5f + 0.5f, 0.5f - y * 0.5f, x * 50.0f, y * 25.0f, 7};
    vertices.AddVertex(vertex);
  }
  mesh->submeshes->emplace_back().AddVertexArray(std::move(vertices));
  mesh->AddMaterial({});
  return mesh;
}

struct LayerTransformsTest : ::testing::Test {
  LayerTransformsTest() {
    context.AttachScene(&scene);
    scene.sceneGraph->AppendChild(node);
    context.nodes->RegisterNode("layer", node.get());
    layers.RegisterNodeSize("layer", {100, 50});
  }

  Vector2f TopLeft() const {
    const Vector4d corner = node->WorldTrans() * Vector4d{-50, 25, 0, 1};
    return Vector2d{corner.x(), corner.y()}.Cast<float>();
  }
  void ExpectTopLeft(const Vector2f& corner) const {
    EXPECT_NEAR(TopLeft().x(), corner.x(), 1e-3);
    EXPECT_NEAR(TopLeft().y(), corner.y(), 1e-3);
  }

  Scene scene;
  SceneRuntimeContext context{{}};
  LayerTransforms& layers = *context.layers;
  std::shared_ptr<SceneNode> node = std::make_shared<SceneNode>("layer", Vector3f{10, 20, 0});
};

TEST_F(LayerTransformsTest, AnAnchoredCornerStaysWhileTheLayerIsScaledTurnedAndResized) {
  node->AddMesh(Quad(MeshUpdate::Static));
  const Vector2f corner = TopLeft();
  EXPECT_TRUE(layers.SetNodeAlignment("layer", "topleft"));
  EXPECT_EQ(node->Translate(), (Vector3f{10, 20, 0}));
  layers.SetNodeScale("layer", {3, 2, 1});
  ExpectTopLeft(corner);

  EXPECT_TRUE(layers.SetNodeAnchorAlignment("layer", "topleft", {-5, 8, 0}));
  for (const float angle : {0.0f, 0.7f, kQuarter}) {
    layers.SetNodeRotation("layer", {0, 0, angle});
    layers.SetNodeScale("layer", {1 + angle, 2, 1});
    ExpectTopLeft({-5, 8});
  }
  EXPECT_EQ(layers.NodeTranslate("layer"), (Vector3f{-5, 8, 0}));
  layers.SetNodeTranslate("layer", {1, 1, 0});
  ExpectTopLeft({1, 1});
}

TEST_F(LayerTransformsTest, ASetterWritesThroughTheBoundValueSoThatItLasts) {
  const auto live = [](const auto& value) { return std::make_unique<DynamicValue>(value); };
  const Vector3f bound{1, 1, 1}, written{4, 5, 6};
  context.nodeBindings->RegisterNodeTranslate("layer", node.get(), live(bound), nullptr);
  context.nodeBindings->RegisterNodeScale("layer", node.get(), live(bound), nullptr);
  context.nodeBindings->RegisterNodeRotation("layer", node.get(), live(bound), nullptr);
  context.nodeBindings->RegisterNodeVisibility("layer", node.get(), live(true));
  layers.SetNodeTranslate("layer", written);
  layers.SetNodeScale("layer", written);
  layers.SetNodeRotation("layer", written);
  layers.SetNodeVisible("layer", false);
  context.Tick(0.1);
  EXPECT_EQ(layers.NodeTranslate("layer"), written);
  EXPECT_EQ(layers.NodeScale("layer"), written);
  EXPECT_EQ(layers.NodeRotation("layer"), written);
  EXPECT_FALSE(layers.NodeVisible("layer"));
}

TEST_F(LayerTransformsTest, ATurnInObjectSpaceComesBeforeTheRotation) {
  const struct {
    Vector3f before, turn;
  } cases[] = {{{0, 0, kQuarter}, {0.3f, 0, 0}}, {{0.2f, -0.4f, 1.1f}, {0.5f, 0.6f, -0.7f}}, {{}, {0, kQuarter, 0}}};
  for (const auto& c : cases) {
    layers.SetNodeRotation("layer", c.before);
    ASSERT_TRUE(layers.RotateNodeObjectSpace("layer", c.turn));
    const Matrix4d expected =
        SceneNode::LocalTransOf({}, {1, 1, 1}, c.before) * SceneNode::LocalTransOf({}, {1, 1, 1}, c.turn);
    const Matrix4d turned = SceneNode::LocalTransOf({}, {1, 1, 1}, node->Rotation());
    EXPECT_LT(linalg::Norm(turned - expected), 1e-6);
  }
  EXPECT_FALSE(layers.RotateNodeObjectSpace("layer", {NAN, 0, 0}));
}

TEST_F(LayerTransformsTest, TwoResizesInARowBothReachTheRendererAndTheCard) {
  node->AddMesh(Quad(MeshUpdate::Growing));
  node->mesh->MarkChanged();
  context.cards->RegisterPassthroughCard(
      node, node->mesh,
      [](SceneMesh& mesh, const Matrix4d& world, const Vector2f& stretch) {
        std::vector<float> places;  // where the corners are on the canvas
        for (const auto& [x, y] : {std::pair{-1, -1}, {-1, 1}, {1, -1}, {1, 1}}) {
          places.push_back(static_cast<float>(world(0, 3)) + x * 50 * stretch.x());
          places.push_back(static_cast<float>(world(1, 3)) + y * 25 * stretch.y());
        }
        mesh.submeshes->front().vertexArrays.front().SetVertex("a_TexCoord", places);
      },
      node->WorldTrans());

  std::uint64_t uploaded = node->mesh->Revision();
  for (const Vector2f size : {Vector2f{200, 25}, Vector2f{60, 100}}) {
    ASSERT_TRUE(layers.SetNodeSize("layer", size));
    EXPECT_GT(node->mesh->Revision(), uploaded);
    uploaded = node->mesh->Revision();
    EXPECT_EQ(layers.NodeSize("layer"), size);
    const float* const last = node->mesh->submeshes->front().vertexArrays.front().Data().data() + 3 * 6;
    const float expected[] = {10 + size.x() / 2, 20 + size.y() / 2, size.x() / 2, size.y() / 2, 7};
    for (int i = 0; i < 5; ++i) EXPECT_FLOAT_EQ(last[i], expected[i]) << i;
  }
  EXPECT_FALSE(context.changes->ConsumeSceneGraphMutationFlag());
}

TEST_F(LayerTransformsTest, AResizedMeshKeepsTheOtherNamesOfItsAttributesAndSharesWhatItShared) {
  node->AddMesh(Quad(MeshUpdate::Static));
  const std::shared_ptr<SceneMesh> before = node->mesh;
  const auto verticesOf = [](const SceneMesh& mesh, std::size_t submesh) -> SceneVertexArray& {
    return mesh.submeshes->at(submesh).vertexArrays.at(0);
  };
  verticesOf(*before, 0).AddAlias("a_PositionC1", "a_Position");
  before->submeshes->emplace_back();
  before->submeshes->back().AddVertexArray(verticesOf(*before, 0).Share());

  ASSERT_TRUE(layers.SetNodeSize("layer", {200, 50}));
  EXPECT_EQ(verticesOf(*node->mesh, 1).GetAttrOffsetMap()["a_PositionC1"].offset, 2 * sizeof(float));
  EXPECT_EQ(verticesOf(*node->mesh, 1).Data().data(), verticesOf(*node->mesh, 0).Data().data());
  EXPECT_EQ(verticesOf(*node->mesh, 1).Data()[2], -100);
  EXPECT_EQ(verticesOf(*before, 1).Data()[2], -50) << "other layers may draw the old mesh";
}

TEST_F(LayerTransformsTest, OnlyMeshesThatCanBeStretchedAreResized) {
  EXPECT_FALSE(layers.SetNodeSize("layer", {10, 10}));
  EXPECT_FALSE(layers.SetNodeSize("none", {10, 10}));
  node->AddMesh(Quad(MeshUpdate::Dynamic));
  EXPECT_FALSE(layers.SetNodeSize("layer", {10, 10}));

  node->AddMesh(Quad(MeshUpdate::Static));
  const std::shared_ptr<SceneMesh> mesh = node->mesh;
  EXPECT_TRUE(layers.SetNodeSize("layer", {100.0005f, 50}));
  EXPECT_FALSE(layers.SetNodeSize("layer", {0, 50}));
  EXPECT_FALSE(layers.SetNodeSize("layer", {INFINITY, 50}));
  EXPECT_EQ(node->mesh, mesh);
  EXPECT_TRUE(layers.SetNodeSize("layer", {10, 10}));
  EXPECT_EQ(node->mesh->materials, mesh->materials);
  EXPECT_TRUE(context.changes->ConsumeSceneGraphMutationFlag());

  auto shapeless = std::make_shared<SceneMesh>(MeshUpdate::Static);
  shapeless->submeshes->emplace_back().AddVertexArray(SceneVertexArray({{"a_Position", VertexType::Float1}}, 4));
  node->AddMesh(shapeless);
  EXPECT_FALSE(layers.SetNodeSize("layer", {20, 20}));
}

TEST_F(LayerTransformsTest, ColourAndAlphaReachTheMaterials) {
  EXPECT_FALSE(layers.SetNodeColor("layer", {1, 0, 0}));
  EXPECT_EQ(layers.NodeColor("layer"), (Vector3f{1, 1, 1}));
  node->AddMesh(Quad(MeshUpdate::Static));
  const auto other = std::make_shared<SceneMaterial>();
  context.materials->BindMaterialColor("layer", {other}, std::make_unique<DynamicValue>(Vector3f{}), false);
  EXPECT_TRUE(layers.SetNodeColor("layer", {1, 0, 0}));
  EXPECT_EQ(layers.NodeColor("layer"), (Vector3f{1, 0, 0}));
  EXPECT_EQ(other->constants["g_Color"], (ShaderValue{1, 0, 0}));

  EXPECT_FALSE(layers.SetNodeAlpha("layer", 0.5f));
  layers.RegisterNodeAlpha("layer", {other, node->mesh->FirstMaterial()}, 1);
  EXPECT_TRUE(layers.SetNodeAlpha("layer", 0.5f));
  EXPECT_EQ(layers.NodeAlpha("layer"), 0.5f);
  EXPECT_EQ(other->constants["g_Color4"], (ShaderValue{1, 0, 0, 0.5f}));
}

TEST_F(LayerTransformsTest, ShowingALayerAsksForTheGraphThatItWasLeftOutOf) {
  scene.omittedNodes = {node};
  EXPECT_TRUE(layers.SetNodeVisible("layer", false));
  EXPECT_FALSE(context.changes->ConsumeSceneGraphMutationFlag());
  EXPECT_FALSE(node->omitWhileHidden);
  EXPECT_TRUE(layers.SetNodeVisible("layer", true));
  EXPECT_TRUE(context.changes->ConsumeSceneGraphMutationFlag());
  EXPECT_FALSE(layers.SetNodeVisible("none", true));
}

TEST_F(LayerTransformsTest, KnowsItsParentByName) {
  const auto child = std::make_shared<SceneNode>("child");
  node->AppendChild(child);
  context.nodes->RegisterNode("child", child.get());
  EXPECT_EQ(layers.NodeParentName("child"), "layer");
  node->name = "renamed";
  EXPECT_EQ(layers.NodeParentName("child"), "layer");
  EXPECT_EQ(layers.NodeParentName("layer"), "");
}

}  // namespace
}  // namespace zadaradud
