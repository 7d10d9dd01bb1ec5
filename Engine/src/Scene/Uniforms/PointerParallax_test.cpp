#include <cmath>
#include <limits>
#include <numbers>

#include "Scene/SceneImageEffectLayer.h"
#include "Scene/Uniforms/TestUniforms.h"

namespace zadaradud {
namespace {

class PointerParallax : public testing::UniformTest {
 protected:
  PointerParallax() {
    updater.cameraParallax = true;
    updater.cameraParallaxAmount = 1;
    updater.cameraParallaxMouseInfluence = 0.5f;
    updater.cameraParallaxDelay = 0;
    BeginFrameWithPointerAt(0.25, 0.75);
  }

  static WPShaderValueData WithDepth(float depth, SceneNode* owner = nullptr) {
    WPShaderValueData data;
    data.parallaxDepth = {depth, depth};
    data.ownerNode = owner;
    return data;
  }

  Vector2f DrawnAt(SceneNode& node) {
    const auto model = Draw(node)["g_ModelMatrix"];
    return {model.at(12), model.at(13)};
  }

  Vector2f MovedAside(const SceneNode& node) { return updater.ParallaxOf(node).Cast<float>(); }

  // What the pointer adds at a depth of 1, for a layer at the middle of the scene.
  std::shared_ptr<SceneNode> layer_;
  const Vector2f moved_{0.25f * 1920 * 0.5f, 0.25f * 1080 * 0.5f};
};

TEST_F(PointerParallax, MovesLayersByTheirDepth) {
  for (const float depth : {0.0f, 0.5f, -1.0f}) {
    const auto layer = AddLayer({960, 540, 0}, WithDepth(depth));
    EXPECT_EQ(DrawnAt(*layer), (Vector2f{960, 540} + moved_ * depth)) << depth;
    EXPECT_EQ(MovedAside(*layer), moved_ * depth) << "for whoever has to meet it";
  }
}

TEST_F(PointerParallax, MovesEverythingBelowALayerWithIt) {
  const auto parent = AddLayer({960, 540, 0}, WithDepth(0.5f));
  const auto child = AddLayer({100, 0, 0}, WithDepth(2), parent.get());
  EXPECT_EQ(DrawnAt(*child), (Vector2f{1060, 540} + moved_ * 0.5f));
  // A card that shows the child after its effects, at the top of the tree.
  const auto card = AddLayer({0, 0, 0}, WithDepth(0, child.get()));
  EXPECT_EQ(DrawnAt(*card), moved_ * 0.5f);
  SceneNode lamp;  // draws nothing
  lamp.AppendChild(std::make_shared<SceneNode>());
  EXPECT_EQ(MovedAside(*lamp.Children().front()), Vector2f{});
  child->AppendChild(std::make_shared<SceneNode>());
  EXPECT_EQ(MovedAside(*child->Children().front()), moved_ * 0.5f);

  updater.orthographicParallax = false;
  scene.mainCamera->projection.fov = 2 * std::atan(0.54) * 180 / std::numbers::pi;  // sees 1920 x 1080 there
  const auto alone = AddLayer({0, 0, 0}, WithDepth(2), parent.get());
  const Vector2f expected = Vector2f{960, 540} + moved_ * 2;
  EXPECT_LT(linalg::Norm(DrawnAt(*alone) - expected), 0.01f) << "with perspective each goes by its own depth";
  EXPECT_LT(linalg::Norm(MovedAside(*alone) - moved_ * 2), 0.01f) << "and is clicked where it is seen";
  alone->renderOverride = Matrix4d::Identity();  // as with effects
  EXPECT_LT(linalg::Norm(MovedAside(*alone) - moved_ * 2), 0.01f);
}

TEST_F(PointerParallax, MovesACompositionAsAWhole) {
  const auto whole = AddLayer({960, 540, 0}, WithDepth(1));
  SceneCamera& camera = AddCamera("composition", {});
  camera.compositeCamera = true;
  camera.effectLayer = std::make_shared<SceneImageEffectLayer>("first", "second");
  camera.AttatchNode(whole);
  whole->SetCamera("composition");
  const auto part = AddLayer({100, 0, 0}, WithDepth(0.5f), whole.get());
  for (const bool flat : {true, false}) {
    updater.orthographicParallax = flat;
    EXPECT_EQ(MovedAside(*part), MovedAside(*whole)) << "on the screen";
    part->camera.swap(whole->camera);  // as for the draw into the composition's picture
    EXPECT_EQ(DrawnAt(*part), (Vector2f{1060, 540})) << "within that";
    part->camera.swap(whole->camera);
  }
}

TEST_F(PointerParallax, IsKnownToTheEffectsOfALayer) {
  const auto layer = AddLayer({960, 540, 0}, WithDepth(1));
  WPShaderValueData data = WithDepth(1, layer.get());
  data.layerNode = layer.get();
  const auto pass = AddLayer({0, 0, 0}, data);
  pass->SetCamera("effect");
  EXPECT_EQ(Draw(*pass)["g_EffectModelMatrix"].at(12), 960 + moved_.x()) << "where the layer is shown";
  EXPECT_EQ(DrawnAt(*pass), (Vector2f{0, 0})) << "within the layer's picture";
}

TEST_F(PointerParallax, IsSwitchedOffByTheUser) {
  const auto layer = AddLayer({960, 540, 0}, WithDepth(1));
  updater.SetUserMouseParallax(false);
  EXPECT_EQ(DrawnAt(*layer), (Vector2f{960, 540}));
  EXPECT_EQ(Draw(*layer)["g_ParallaxPosition"], (std::vector<float>{0.5f, 0.5f}));
}

TEST_F(PointerParallax, FollowsThePointerWithADelay) {
  scene.frameTime = 0.05;
  const auto after = [this](float delay) {
    updater.cameraParallaxDelay = 0;
    BeginFrameWithPointerAt(0, 0);
    updater.cameraParallaxDelay = delay;
    BeginFrameWithPointerAt(1.4, -0.2);  // as if at the edge
    return Draw(*layer_)["g_ParallaxPosition"][0];
  };
  layer_ = AddLayer({});
  EXPECT_FLOAT_EQ(after(0), 0.75f);
  EXPECT_FLOAT_EQ(after(1.5f), 0.375f);  // a quarter of the way
  EXPECT_FLOAT_EQ(after(3), 0.25f);
}

TEST_F(PointerParallax, DepthsAreSetByScripts) {
  const auto layer = AddLayer({960, 540, 0});
  const auto card = AddLayer({960, 540, 0}, WithDepth(0, layer.get()));
  EXPECT_FALSE(updater.SetNodeParallaxDepth(layer.get(), 0, 0));
  EXPECT_FALSE(updater.SetNodeParallaxDepth(layer.get(), std::numeric_limits<float>::infinity(), 0));
  EXPECT_TRUE(updater.SetNodeParallaxDepth(layer.get(), 1, 1)) << "it moves now";
  EXPECT_FALSE(updater.SetNodeParallaxDepth(layer.get(), 0.5f, 0.5f)) << "it moved before";
  EXPECT_EQ(updater.NodeParallaxDepth(layer.get()), (Vector2f{0.5f, 0.5f}));
  EXPECT_EQ(DrawnAt(*card), (Vector2f{960, 540} + moved_ * 0.5f));
}

// Run under the address sanitizer: others still name the nodes that go.
TEST_F(PointerParallax, OutlivesTheNodesThatItFollowed) {
  auto layer = AddLayer({960, 540, 0}, WithDepth(1));
  WPShaderValueData data = WithDepth(0.5f, layer.get());
  data.layerNode = layer.get();
  const auto card = AddLayer({100, 50, 0}, data);
  updater.RegisterPuppetAttachments({}, {{layer.get()}, {card.get()}});
  updater.RegisterPuppetTextureChannels({}, layer.get(), card.get(), 5);
  EXPECT_EQ(Draw(*card)["g_BlendMap"].size(), 8u);
  EXPECT_EQ(Draw(*card)["g_LayerModelMatrix"].at(12), 960);

  updater.ForgetNode(layer.get());
  scene.sceneGraph->RemoveChild(layer.get());
  layer.reset();
  updater.FrameBegin();
  EXPECT_EQ(Draw(*card)["g_LayerModelMatrix"].at(12), 100) << "stands for itself now";
  EXPECT_FALSE(Draw(*card).contains("g_BlendMap"));
  updater.SetNodeParallaxDepth(card.get(), 1, 1);
}

}  // namespace
}  // namespace zadaradud
