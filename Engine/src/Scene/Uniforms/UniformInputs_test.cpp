#include "Scene/Uniforms/TestUniforms.h"

namespace zadaradud {
namespace {

class UniformInputs : public testing::UniformTest {
 protected:
  void Declare(SceneNode& node, std::initializer_list<std::string_view> names) {
    updater.InitUniforms(&node, testing::Declared(names));
  }
  std::uint32_t Varying(SceneNode& node) { return updater.FrameVaryingUniforms(&node, 0, ""); }
};

TEST_F(UniformInputs, TellWhatChangesFromFrameToFrame) {
  const auto layer = AddLayer({});
  EXPECT_EQ(updater.FrameVaryingUniforms(scene.sceneGraph.get(), 0, ""), 63u) << "unknown, so everything";
  const std::pair<std::string_view, std::uint32_t> cases[] = {
      {"g_ModelMatrix", 0},          {"g_Frametime", 1},        {"g_Daytime", 2},
      {"g_PointerState", 4},         {"g_ParallaxPosition", 8}, {"g_MorphWeights", 16},
      {"g_AudioSpectrum32Right", 32}};
  for (const auto& [name, bits] : cases) {
    Declare(*layer, {name});
    EXPECT_EQ(Varying(*layer), bits) << name;
  }
  Declare(*layer, {"g_ModelMatrix"});
  updater.cameraParallax = true;
  updater.SetNodeParallaxDepth(layer.get(), 1, 1);
  EXPECT_EQ(Varying(*layer), 8u) << "the model follows the pointer";
}

TEST_F(UniformInputs, HashOnlyWhatTheShaderReads) {
  scene.lightConfig.point = 1;
  SceneLight& light = *scene.lights.emplace_back(std::make_unique<SceneLight>());
  light.node = std::make_shared<SceneNode>();
  const auto layer = AddLayer({});
  const auto state = [&] {
    return std::pair(updater.LightStateHash(layer.get(), 0), updater.PointerStateHash(layer.get(), 0, ""));
  };

  Declare(*layer, {"g_Time"});
  EXPECT_EQ(state(), std::pair(std::uint64_t{0}, std::uint64_t{0}));
  EXPECT_EQ(updater.AudioStateHash(layer.get(), 0), std::pair(std::uint64_t{0}, true));

  Declare(*layer, {"g_LPoint_Origin", "g_PointerPosition"});
  const auto before = state();
  EXPECT_NE(before.first, 0u);
  EXPECT_NE(before.second, 0u);
  EXPECT_EQ(state(), before);
  light.node->SetTranslate({1, 0, 0});
  BeginFrameWithPointerAt(0.1, 0.5);
  EXPECT_NE(state().first, before.first);
  EXPECT_NE(state().second, before.second);

  // In a frame the lights are packed once.
  updater.BeginDraw();
  const auto inFrame = state();
  light.node->SetTranslate({2, 0, 0});
  EXPECT_EQ(state(), inFrame);
  updater.EndDraw();
  EXPECT_NE(state(), inFrame);
}

TEST_F(UniformInputs, NameTheNodesWhosePlaceMatters) {
  const auto layer = AddLayer({});
  WPShaderValueData data;
  data.layerNode = layer.get();
  const auto pass = AddLayer({}, data);
  const auto inputs = [&](std::initializer_list<std::string_view> names) {
    const DrawTransformInputs i = updater.TransformInputs(pass.get(), 0, "", testing::Declared(names));
    return std::tuple(i.nodeTransform, i.layerTransform, i.layerNode);
  };
  using Inputs = std::tuple<bool, bool, const SceneNode*>;
  EXPECT_EQ(inputs({"g_Time"}), Inputs(true, true, nullptr)) << "in the scene everything moves it";
  pass->SetCamera("effect");
  EXPECT_EQ(inputs({"g_Time"}), Inputs(false, false, nullptr));
  EXPECT_EQ(inputs({"g_ModelViewProjectionMatrix"}), Inputs(true, false, nullptr));
  EXPECT_EQ(inputs({"g_EffectModelMatrix"}), Inputs(false, true, layer.get()));
  EXPECT_EQ(inputs({"g_EyePosition"}), Inputs(true, true, nullptr));
}

}  // namespace
}  // namespace zadaradud
