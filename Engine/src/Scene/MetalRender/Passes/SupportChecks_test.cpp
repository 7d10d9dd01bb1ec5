#include "Scene/MetalRender/Passes/SupportChecks.h"

#include <gtest/gtest.h>

#include "Scene/MetalRender/TestScene.h"

namespace zadaradud::metal {
namespace {

std::string Reason(const Scene& scene) { return EvaluateMetalSupport(scene).reason; }

class SupportChecksTest : public ::testing::Test {
 protected:
  SupportChecksTest() : test(64, 64) {
    test.addImage("a", zadaradud::testing::TestPicture::Filled(1, 1, {255, 0, 0, 255}));
    node = &test.addLayer("a", 0, 0, 64, 64);
  }

  // The layer's program, changed.
  void changeProgram(const auto& change) {
    auto program = std::make_shared<SceneMetalProgram>();
    const auto& old = *node->mesh->materials[0]->shader->metalProgram;
    program->stages = old.stages;
    program->reflection = old.reflection;
    change(*program);
    node->mesh->materials[0]->shader->metalProgram = program;
  }

  zadaradud::testing::TestScene test;
  SceneNode* node;
};

TEST_F(SupportChecksTest, ASceneOfPicturesIsAccepted) {
  const SceneBackendSelection selection = EvaluateMetalSupport(test.scene);
  EXPECT_EQ(selection.failureStage, SceneFailureStage::None);
  EXPECT_EQ(selection.reason, "");
}

TEST_F(SupportChecksTest, TheFirstObstacleIsNamed) {
  changeProgram([](SceneMetalProgram& program) { program.error = "line 3: unexpected '}'"; });
  EXPECT_EQ(Reason(test.scene), "a shader could not be translated to Metal");
  test.scene.textures["clip"].isClip = true;
  EXPECT_EQ(Reason(test.scene), "the video texture names no media");
  test.scene.sceneGraph = nullptr;
  EXPECT_EQ(Reason(test.scene), "the scene has no drawable content");
  test.scene.nativeRefusal = "a texture names a layer that does not exist";
  EXPECT_EQ(Reason(test.scene), test.scene.nativeRefusal);
  EXPECT_EQ(NativeRefusal("").reason, "the native renderer does not support this wallpaper");
}

TEST_F(SupportChecksTest, AMaterialThatCouldNotBeLoadedIsNoObstacle) {
  node->mesh->materials.push_back(std::make_shared<SceneMaterial>());
  node->mesh->materials.push_back(nullptr);
  EXPECT_EQ(Reason(test.scene), "");
}

TEST_F(SupportChecksTest, SomeShadersMayLackTheirTranslationButNotAll) {
  SceneNode& other = test.addLayer("a", 0, 0, 8, 8);
  other.mesh->materials[0]->shader->metalProgram = nullptr;
  EXPECT_EQ(Reason(test.scene), "");
  node->mesh->materials[0]->shader->metalProgram = nullptr;
  EXPECT_EQ(Reason(test.scene), "the wallpaper was parsed without the Metal translation of its shaders");
}

TEST_F(SupportChecksTest, PuppetsNeedBoneWeights) {
  const auto withBones = [](int stride, const std::string& inputs) {
    return [=](SceneMetalProgram& program) {
      program.reflection = R"({"uniform_blocks":[{"name":"GlobalUniforms","set":0,"binding":0,"size":6400,"members":[
        {"name":"g_Bones","offset":0,"size":6400,"element_count":16,"array_count":100,"array_stride":)" +
                           std::to_string(stride) + R"(}]}],"descriptor_bindings":[],"vertex_inputs":[)" + inputs +
                           R"(],"active_texture_slots":[]})";
    };
  };
  const std::string indices = R"({"name":"a_BlendIndices","location":2,"format":"r32g32b32a32_uint"})";
  const std::string weights = R"({"name":"a_BlendWeights","location":3,"format":"r32g32b32a32_sfloat"})";
  changeProgram(withBones(48, ""));
  EXPECT_EQ(Reason(test.scene), "a puppet shader lays out its bone matrices in a way the native renderer cannot fill");
  changeProgram(withBones(64, indices));
  EXPECT_EQ(Reason(test.scene), "a puppet shader does not read bone weights");
  changeProgram(withBones(64, indices + "," + weights));
  EXPECT_EQ(Reason(test.scene), "a puppet shader is bound to a mesh without bone weights");
  (*node->mesh->submeshes)[0].AddVertexArray(SceneVertexArray(
      {{"a_BlendIndices", VertexType::UInt4, false}, {"a_BlendWeights", VertexType::Float4, false}}, 4));
  EXPECT_EQ(Reason(test.scene), "");
}

TEST_F(SupportChecksTest, ADrawMustNotReadItsTarget) {
  test.draw(*node);
  EXPECT_EQ(MetalGraphRejection(test.scene, test.graph), "");
  test.startGraph();
  test.scene.renderTargetAliases["_rt_FullFrameBuffer"] = "_rt_default";
  node->mesh->materials[0]->textures = {"_rt_FullFrameBuffer"};
  test.draw(*node);
  EXPECT_EQ(MetalGraphRejection(test.scene, test.graph), "an effect reads the image it is drawing into");
}

}  // namespace
}  // namespace zadaradud::metal
