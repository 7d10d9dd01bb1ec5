#include "Scene/MetalRender/Draws/UniformWriting.h"

#include <gmock/gmock.h>

#include <cstring>
#include <numeric>

#include "Scene/MetalRender/TestScene.h"
#include "Scene/Puppet/WPPuppetLayer.h"

namespace zadaradud::metal {
namespace {

using ::testing::ElementsAre;
using testing::TestScene;

constexpr float kOld = -1;  // what the block held before

// Hands over values as the engine does, and notes what it was told.
struct Values : IShaderValueUpdater {
  void UpdateUniforms(SceneNode* node, std::uint32_t, Sprites&, const SetUniform& set) override {
    camera = node->camera;
    for (const auto& [name, value] : values) set(name, value);
  }
  std::vector<std::pair<std::string, ShaderValue>> values;
  std::string camera;

  void BeginDraw() override {}
  void EndDraw() override {}
  void FrameBegin() override {}
  void UpdateAttachmentsAfterPose() override {}
  void InitUniforms(SceneNode*, std::uint32_t, const WPUniformInfo&) override {}
  void SetRenderTargetBinding(SceneNode*, std::uint32_t, std::uint64_t, std::string_view) override {}
  std::uint32_t FrameVaryingUniforms(const SceneNode*, std::uint32_t, std::string_view) override { return 0; }
  void SetNodeShadowTargets(SceneNode*, std::uint32_t, std::span<const std::size_t>, bool) override {}
  void RegisterPuppetAttachments(WPPuppetLayer, std::vector<PuppetAttachment>) override {}
  void RefreshPuppetAttachments(const WPPuppetLayer&) override {}
  void ForgetPuppetAttachment(const SceneNode*) override {}
  Vector2d ParallaxOf(const SceneNode&) const override { return {}; }
  void ForgetNode(const SceneNode*) override {}
  bool SetNodeParallaxDepth(SceneNode*, float, float) override { return false; }
  Vector2f NodeParallaxDepth(const SceneNode*) const override { return {}; }
  void SetUserMouseParallax(bool) override {}
  void FrameEnd() override {}
  void MouseInput(double, double) override {}
  void MouseButtonsInput(std::uint32_t) override {}
  void SetTexelSize(float, float) override {}
  void SetScreenSize(std::int32_t, std::int32_t) override {}
};

ShaderValue Count(std::size_t floats, float from = 1) {
  std::vector<float> values(floats);
  std::iota(values.begin(), values.end(), from);
  return ShaderValue(values);
}

class UniformWritingTest : public ::testing::Test {
 protected:
  UniformWritingTest() {
    description.node = &node;
    description.textures = {"picture"};
    auto owned = std::make_unique<Values>();
    engine = owned.get();
    scene.scene.shaderValueUpdater = std::move(owned);
    material().constants.clear();
  }

  SceneMaterial& material() { return *node.mesh->materials[0]; }

  // The floats of a block of that size after one frame.
  std::vector<float> write(std::uint32_t bytes, const StringMap<MetalUniformMember>& members) {
    if (!pass.reflection)
      pass.reflection = std::make_shared<MetalShaderReflection>(
          MetalShaderReflection{.uniformBlocks = {{"GlobalUniforms", bytes, 0, members}}});
    std::vector<float> block(bytes / 4 + 4, kOld);  // with four floats of another draw behind it
    WriteUniforms(scene.scene, description, pass, textures, videos, reinterpret_cast<std::byte*>(block.data()), error);
    EXPECT_THAT(std::span(block).last(4), ::testing::Each(kOld)) << "wrote beyond the block";
    block.resize(bytes / 4);
    return block;
  }

  GpuContext gpu{gpu::systemDevice(), nullptr};
  SceneTargets targets{gpu};
  MetalVideoTextures videos;
  SceneTextures textures{gpu, targets, videos};
  TestScene scene{4, 4};
  SceneNode& node = scene.addLayer("picture", 0, 0, 4, 4);
  Values* engine;
  ScenePassDescription description;
  PreparedPass pass;
  std::string error;
};

TEST_F(UniformWritingTest, TheEngineWinsOverTheMaterialAndThatOverTheShader) {
  material().shader->defaultUniforms = {{"a", 1.f}, {"b", 1.f}, {"c", 1.f}, {"unknown", 9.f}};
  material().constants = {{"b", 2.f}, {"c", 2.f}};
  engine->values = {{"c", 3.f}};
  const StringMap<MetalUniformMember> members{{"a", {0, 4}}, {"b", {4, 4}}, {"c", {8, 4}}, {"d", {12, 4}}};
  EXPECT_THAT(write(16, members), ElementsAre(1, 2, 3, kOld));

  // The next frame brings other values in another order.
  engine->values = {{"d", 4.f}, {"a", 5.f}};
  EXPECT_THAT(write(16, members), ElementsAre(5, 2, 2, 4));
}

TEST_F(UniformWritingTest, AValueFillsItsMemberAsTheBlockStoresIt) {
  const struct {
    const char* what;
    MetalUniformMember member;
    ShaderValue value;
    std::vector<float> block;
  } cases[] = {
      {"a long value runs on", {4, 4, 1}, Count(4), {kOld, 1, 2, 3, 4, kOld, kOld, kOld}},
      {"but not past the block", {24, 4, 1}, Count(4), {kOld, kOld, kOld, kOld, kOld, kOld, 1, 2}},
      {"nothing fits", {32, 4, 1}, Count(1), {kOld, kOld, kOld, kOld, kOld, kOld, kOld, kOld}},
      {"array of numbers", {0, 32, 1, 2, 16}, Count(2), {1, kOld, kOld, kOld, 2, kOld, kOld, kOld}},
      {"array that passes the end", {16, 48, 4, 3, 16}, Count(12), {kOld, kOld, kOld, kOld, 1, 2, 3, 4}},
      {"matrix of two rows", {0, 32, 4}, Count(4), {1, 2, kOld, kOld, 3, 4, kOld, kOld}},
      {"the same, already padded", {0, 32, 4}, Count(8), {1, 2, 3, 4, 5, 6, 7, 8}},
      {"four rows and two columns", {0, 32, 8}, Count(8), {1, 2, 3, 4, 5, 6, 7, 8}},
      {"vector", {16, 16, 4}, Count(4), {kOld, kOld, kOld, kOld, 1, 2, 3, 4}},
  };
  for (const auto& c : cases) {
    pass = {};
    engine->values = {{"value", c.value}};
    EXPECT_EQ(write(32, {{"value", c.member}}), c.block) << c.what;
  }
}

TEST_F(UniformWritingTest, MatricesOfTwoRowsInAnArray) {
  engine->values = {{"turns", Count(8)}};
  const auto block = write(64, {{"turns", {0, 64, 4, 2, 32}}});
  EXPECT_THAT(block, ElementsAre(1, 2, kOld, kOld, 3, 4, kOld, kOld, 5, 6, kOld, kOld, 7, 8, kOld, kOld));
}

TEST_F(UniformWritingTest, APuppetNeedsAllItsBones) {
  const StringMap<MetalUniformMember> members{{"g_Bones", {0, 128, 16, 2, 64}}};
  engine->values = {{"g_Bones", Count(32)}};
  EXPECT_EQ(write(128, members).back(), 32);
  EXPECT_EQ(error, "");
  engine->values = {{"g_Bones", Count(16)}};
  EXPECT_THAT(write(128, members), ::testing::Each(kOld));
  EXPECT_EQ(error, "a puppet's bone count does not match its shader");
}

TEST_F(UniformWritingTest, APassMayBringItsOwnCameras) {
  SceneCamera* const own = scene.scene.mainCamera;
  node.camera = "the camera of the node itself";
  description.camera = pass.camera = "another camera with a long name";
  write(16, {});
  EXPECT_EQ(engine->camera, description.camera);
  EXPECT_EQ(node.camera, "the camera of the node itself");
  EXPECT_EQ(scene.scene.mainCamera, own);
}

}  // namespace
}  // namespace zadaradud::metal
