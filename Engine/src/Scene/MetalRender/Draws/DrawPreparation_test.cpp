#include "Scene/MetalRender/Draws/DrawPreparation.h"

#include <gmock/gmock.h>

#include <functional>

#include "Scene/MetalRender/Draws/UniformWriting.h"
#include "Scene/MetalRender/TestScene.h"
#include "Shader/CompileTranslatorShader.h"
#include "Shader/ToSceneMetalStage.h"
#include "Utils/Testing.h"

namespace zadaradud::metal {
namespace {

using ::testing::HasSubstr;
using testing::TestPicture;
using testing::TestScene;

// A shader of the collection, as a wallpaper brings it.
std::shared_ptr<const SceneMetalProgram> Translated(const std::string& name, const ShaderTextMap& combos) {
  const std::filesystem::path folder = std::filesystem::path(ZORVANE_TESTS) / "Shaders";
  shader::TranslatorShaderRequest request;
  request.shaderName = name;
  request.combos = combos;
  request.stages = {{ShaderType::Vertex, testing::ReadFile(folder / (name + ".vert"))},
                    {ShaderType::Fragment, testing::ReadFile(folder / (name + ".frag"))}};
  shader::TranslatorShaderOutput output;
  const bool compiled = shader::CompileTranslatorShaderProgram(
      request, output, [&](std::string_view include) { return testing::ReadFile(folder / include); });
  EXPECT_TRUE(compiled) << shader::LastTranslatorShaderError();
  auto program = std::make_shared<SceneMetalProgram>();
  program->stages = shader::ToSceneMetalStages(output.stages);
  program->reflection = output.reflection;
  return program;
}

class DrawPreparationTest : public ::testing::Test {
 protected:
  DrawPreparationTest() {
    scene.addImage("picture", TestPicture::Filled(2, 2, {1, 2, 3, 4}));
    description.kind = MetalPassKind::Draw;
    description.node = &node;
    description.textures = {"picture"};
    description.target = "_rt_default";
    EXPECT_TRUE(targets.allocate(scene.scene, std::array{description}, {}, error)) << error;
  }

  SceneMaterial& material(SceneNode& of) { return *of.mesh->materials[0]; }

  // What went wrong, or "".
  std::string prepare(PreparedPass& pass) {
    error.clear();
    pass = {};
    const bool prepared = draws.prepare(scene.scene, description, pass, error);
    EXPECT_EQ(prepared, error.empty());
    return error;
  }
  std::string prepare() { return prepare(pass); }

  GpuContext gpu{gpu::systemDevice(), nullptr};
  SceneTargets targets{gpu};
  MetalVideoTextures videos;
  SceneTextures textures{gpu, targets, videos};
  DrawPreparation draws{gpu, targets, textures};
  TestScene scene{4, 4};
  SceneNode& node = scene.addLayer("picture", 0, 0, 4, 4);
  ScenePassDescription description, original;
  PreparedPass pass;
  std::string error;
};

TEST_F(DrawPreparationTest, AMaterialOfAWallpaper) {
  scene.addImage("mask", TestPicture::Filled(1, 1, {255, 255, 255, 255}));
  material(node).shader->metalProgram = Translated("tint", {{"MASK", "1"}});
  material(node).constants = {{"g_Tint", {0.25f, 0.5f, 0.75f}}, {"g_Amount", 0.125f}};
  description.textures = {"picture", "mask"};
  ASSERT_EQ(prepare(), "");
  EXPECT_TRUE(pass.pipeline);
  EXPECT_GE(pass.textureSlots[0].texture.fragment, 0);
  EXPECT_GE(pass.textureSlots[1].texture.fragment, 0);
  EXPECT_TRUE(pass.samplers[1]);
  EXPECT_EQ(pass.vertexCount, 4u);

  std::vector<float> block(pass.uniformLength / 4, -1);
  WriteUniforms(scene.scene, description, pass, textures, videos, reinterpret_cast<std::byte*>(block.data()), error);
  const MetalUniformMember* const tint = pass.reflection->member("g_Tint");
  const MetalUniformMember* const amount = pass.reflection->member("g_Amount");
  ASSERT_TRUE(tint && amount);
  EXPECT_THAT(std::span(block).subspan(tint->offset / 4, 3), ::testing::ElementsAre(0.25f, 0.5f, 0.75f));
  EXPECT_EQ(block[amount->offset / 4], 0.125f);
}

TEST_F(DrawPreparationTest, AShaderThatTheGpuRefusesGivesWayToTheFallback) {
  auto broken = std::make_shared<SceneMetalProgram>();
  broken->stages = testing::PictureProgram()->stages;
  broken->reflection = testing::PictureProgram()->reflection;
  broken->stages[1].source = "refused";
  broken->stages[1].spirv = {1, 2, 3};
  material(node).shader->metalProgram = broken;
  testing::LogCapture log;
  EXPECT_EQ(prepare(), "");
  EXPECT_THAT(log.Take(), ::testing::Contains(HasSubstr("picture is drawn with the fallback shader")));
  EXPECT_TRUE(pass.pipeline);
}

TEST_F(DrawPreparationTest, MeshesThatShareTheirSubmeshesShareThemOnTheGpu) {
  const auto mesh = [&](std::shared_ptr<std::atomic<std::uint64_t>> revision) {
    auto other = std::make_shared<SceneMesh>(MeshUpdate::Static, node.mesh->submeshes);
    other->materials = node.mesh->materials;
    other->sharedRevision = std::move(revision);
    return other;
  };
  SceneNode &first = scene.addLayer("picture", 0, 0, 1, 1), &second = scene.addLayer("picture", 0, 0, 1, 1);
  const auto revision = std::make_shared<std::atomic<std::uint64_t>>(0);
  first.mesh = mesh(revision);
  second.mesh = mesh(revision);
  PreparedPass a, b, own;
  description.node = &first;
  ASSERT_EQ(prepare(a), "");
  description.node = &second;
  ASSERT_EQ(prepare(b), "");
  description.node = &node;
  ASSERT_EQ(prepare(own), "");
  EXPECT_EQ(a.geometry, b.geometry);
  EXPECT_NE(a.geometry, own.geometry);
  EXPECT_EQ(a.pipeline, own.pipeline);
}

TEST_F(DrawPreparationTest, OnlyWhatIsUnchangedOutlivesARebuild) {
  const auto submesh = [&]() -> SceneMesh::Submesh& { return node.mesh->submeshes->front(); };
  const auto index = [&](std::array<std::uint16_t, 6> indices) {
    submesh().indexArrays.clear();
    submesh().AddIndexArray(SceneIndexArray(std::span<const std::uint16_t>(indices)));
  };
  const auto become = [&](MeshUpdate update) {
    auto mesh = std::make_shared<SceneMesh>(update, node.mesh->submeshes);
    mesh->materials = node.mesh->materials;
    node.mesh = mesh;
  };
  const struct {
    const char* what;
    std::function<void()> change;
    bool keepsGeometry, keepsUniforms;
  } steps[] = {
      {"nothing", [] {}, true, true},
      {"nothing again", [] {}, true, true},
      {"the last number of a vertex, in place", [&] { submesh().vertexArrays[0].Storage().back() += 1; }, false, true},
      {"indices",
       [&] {
         index({0, 1, 2, 1, 2, 3});
       },
       false, true},
      {"other indices",
       [&] {
         index({0, 1, 2, 1, 2, 0});
       },
       false, true},
      {"fewer of them", [&] { submesh().indexArrays[0].indexCount = 3; }, false, true},
      {"another program", [&] { material(node).shader->metalProgram = Translated("tint", {}); }, true, false},
      {"a mesh that changes", [&] { become(MeshUpdate::Dynamic); }, false, true},
      {"nothing of that one", [] {}, false, true},
      {"a still mesh again", [&] { become(MeshUpdate::Static); }, false, true},
      {"no rebuild after all", [&] { draws.releaseHeld(); }, false, false},
  };
  ASSERT_EQ(prepare(), "");
  for (const auto& [what, change, keepsGeometry, keepsUniforms] : steps) {
    std::vector<std::byte> block(pass.uniformLength);
    WriteUniforms(scene.scene, description, pass, textures, videos, block.data(), error);
    const std::shared_ptr<DrawGeometry> before = pass.geometry;
    CompiledGraph graph{.passes = {description}, .prepared = {pass}};
    draws.holdForRebuild(graph);
    draws.release(graph.prepared);
    change();
    ASSERT_EQ(prepare(), "") << what;
    EXPECT_EQ(pass.geometry == before, keepsGeometry) << what;
    EXPECT_EQ(!pass.uniformSlots.empty(), keepsUniforms) << what;
  }
}

TEST_F(DrawPreparationTest, ASlotThatNothingFillsSkipsTheDraw) {
  description.textures = {""};
  testing::LogCapture log;
  EXPECT_EQ(prepare(), "");
  EXPECT_TRUE(pass.skipsUnproducedSlot);
  EXPECT_EQ(log.Take().size(), 1u);
}

TEST_F(DrawPreparationTest, AMissingPictureShowsAsNothing) {
  description.textures = {"nowhere"};
  testing::LogCapture log;
  EXPECT_EQ(prepare(), "");
  EXPECT_THAT(log.Take(),
              ::testing::Contains(HasSubstr("an image a layer needs could not be loaded: slot 0 (picture): nowhere")));
  EXPECT_TRUE(pass.pipeline);
  EXPECT_TRUE(pass.samplers[0]);
}

TEST_F(DrawPreparationTest, TellsWhatIsMissing) {
  const auto expect = [&](const char* text) {
    EXPECT_EQ(prepare(), text);
    description = original;
  };
  original = description;
  description.submeshIndex = 1;
  expect("a draw step names a submesh that does not exist");
  description.materialIndex = 1;
  expect("a draw step lost its material");
  description.textures = {"_rt_nowhere"};
  expect("an image a layer needs could not be loaded: slot 0 (picture): _rt_nowhere");
  description.textures = {};
  expect("a shader samples texture slot 0, which the material does not have (picture)");
  description.target = "_rt_nowhere";
  expect("a draw step targets an image that does not exist");
  description.depthTest = true;
  expect("a depth-tested pass has no depth attachment");
  description.depthOnly = true;
  expect("a depth-only draw targets an image that holds no depth");
  gpu::failNext(gpu::Fail::Buffer);
  expect("a vertex buffer could not be allocated");
  material(node).shader->metalProgram = nullptr;
  expect("a shader could not be translated to Metal");
  node.mesh = nullptr;
  expect("a draw step lost its mesh");
}

}  // namespace
}  // namespace zadaradud::metal
