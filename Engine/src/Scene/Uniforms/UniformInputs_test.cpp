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

}  // namespace
}  // namespace zadaradud
