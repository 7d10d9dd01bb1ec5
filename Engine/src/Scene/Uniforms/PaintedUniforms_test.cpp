// Shaders that paint a built-in uniform as a colour: translated, given their values and drawn as a wallpaper's are.
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <string>

#include "Scene/MetalRender/Draws/UniformWriting.h"
#include "Scene/Uniforms/TestUniforms.h"
#include "Shader/CompileTranslatorShader.h"
#include "Shader/ToSceneMetalStage.h"

namespace zadaradud {
namespace {

using Colour = std::array<float, 4>;

float FromHalf(std::uint16_t bits) {
  const int exponent = bits >> 10 & 31;
  const float value =
      exponent ? std::ldexp(float(1024 + (bits & 1023)), exponent - 25) : std::ldexp(float(bits & 1023), -24);
  return bits & 0x8000 ? -value : value;
}

class PaintedUniforms : public testing::UniformTest {
 protected:
  PaintedUniforms() {
    auto own = std::make_unique<WPShaderValueUpdater>(scene, std::chrono::system_clock::now);
    own->SetScreenSize(800, 400);
    own->MouseInput(0.25, 0.75);
    own->MouseButtonsInput(1);
    own->FrameBegin();
    scene.shaderValueUpdater = std::move(own);
    description_.node = node_.get();
  }

  // What a fragment of `type name` looks like when the shader returns the expression.
  Colour Paint(const std::string& declaration, const std::string& expression) {
    shader::TranslatorShaderRequest request;
    request.shaderName = "painted";
    request.stages = {
        {ShaderType::Vertex, "attribute vec3 a_Position;\nvoid main() { gl_Position = vec4(a_Position, 1.0); }\n"},
        {ShaderType::Fragment, "uniform " + declaration + ";\nvoid main() { gl_FragColor = " + expression + "; }\n"}};
    shader::TranslatorShaderOutput output;
    EXPECT_TRUE(shader::CompileTranslatorShaderProgram(request, output)) << shader::LastTranslatorShaderError();
    metal::PreparedPass pass;
    std::string error;
    const auto reflection = std::make_shared<metal::MetalShaderReflection>();
    pass.reflection = reflection;
    EXPECT_TRUE(metal::ParseMetalShaderReflection(output.reflection, *reflection, &error)) << error;
    if (pass.reflection->uniformBlocks.empty()) return {};
    scene.shaderValueUpdater->InitUniforms(
        node_.get(), UniformInfoOf([&](std::string_view name) { return reflection->member(name) != nullptr; }));
    std::vector<std::byte> block(pass.reflection->uniformBlocks.front().size);
    metal::WriteUniforms(scene, description_, pass, textures_, videos_, block.data(), error);
    EXPECT_EQ(error, "");
    return Draw(shader::ToSceneMetalStages(output.stages), block);
  }

  Colour Draw(const std::vector<SceneMetalStage>& stages, const std::vector<std::byte>& uniforms) {
    gpu::Device& device = *gpu_.device;
    std::string error;
    const auto function = [&](const SceneMetalStage& stage) {
      const auto kind = stage.fragment ? gpu::Stage::Fragment : gpu::Stage::Vertex;
      const auto library = device.makeLibrary({stage.source, {{stage.entryPoint, kind, stage.spirv}}}, error);
      return library ? library->function(stage.entryPoint) : nullptr;
    };
    constexpr std::uint32_t kVertices = 30;
    auto input = std::make_shared<gpu::VertexDesc>();
    input->attributes = {{0, gpu::VertexFormat::Float3, 0, kVertices}};
    input->layouts = {{kVertices, 12}};
    gpu::RenderPipelineDesc desc;
    desc.vertex = function(stages.at(0));
    desc.fragment = function(stages.at(1));
    desc.input = std::move(input);
    desc.color = gpu::Format::RGBA16F;
    const auto pipeline = device.makePipeline(desc, error);
    EXPECT_TRUE(pipeline) << error;
    if (!pipeline) return {};

    const std::array<float, 9> corners{-1, -1, 0, 3, -1, 0, -1, 3, 0};
    const auto picture = device.makeTexture({.format = gpu::Format::RGBA16F,
                                             .width = 1,
                                             .height = 1,
                                             .usage = gpu::Read | gpu::Target,
                                             .storage = gpu::Storage::Private});
    const auto work = device.makeQueue()->commandBuffer();
    const auto encoder = work->render({.color = {.texture = picture, .load = gpu::Load::Clear}});
    encoder->setPipeline(pipeline);
    for (const SceneMetalBinding& binding : stages.at(1).bindings)
      if (binding.kind == MetalSlotKind::Buffer)
        encoder->setBuffer(gpu::Stage::Fragment, device.makeBuffer(uniforms.size(), uniforms.data()), 0, binding.slot);
    encoder->setBuffer(gpu::Stage::Vertex, device.makeBuffer(sizeof corners, corners.data()), 0, kVertices);
    encoder->draw(gpu::Prim::Triangles, 0, 3);
    encoder->end();
    work->commit();
    work->wait();
    std::array<std::uint16_t, 4> halves{};
    EXPECT_TRUE(picture->read({.width = 1, .height = 1}, 0, halves.data(), sizeof halves, 0));
    return {FromHalf(halves[0]), FromHalf(halves[1]), FromHalf(halves[2]), FromHalf(halves[3])};
  }

  metal::GpuContext gpu_{gpu::systemDevice(), nullptr};
  metal::SceneTargets targets_{gpu_};
  metal::MetalVideoTextures videos_;
  metal::SceneTextures textures_{gpu_, targets_, videos_};
  std::shared_ptr<SceneNode> node_ = AddLayer({300, 200, 10});
  metal::ScenePassDescription description_;
};

TEST_F(PaintedUniforms, HaveTheirValues) {
  scene.runTime = 12.5;
  scene.lightConfig.point = 2;
  for (const float x : {1.0f, 2.0f}) {
    SceneLight& light = *scene.lights.emplace_back(std::make_unique<SceneLight>());
    light.node = std::make_shared<SceneNode>("", Vector3f{x, 3, 4});
    light.exponent = 5;
  }
  node_->SetRotation({0, 0, 0.5f});
  node_->SetScale({2, 2, 2});
  const float sine = std::sin(0.5f), cosine = std::cos(0.5f);
  const Vector4d projected = scene.mainCamera->GetViewProjectionMatrix() * (node_->WorldTrans() * Vector4d{5, 6, 7, 1});

  const struct {
    const char *declaration, *expression;
    Colour colour;
  } cases[] = {
      {"float g_Time", "vec4(g_Time, 0.0, 0.0, 1.0)", {12.5f, 0, 0, 1}},
      {"vec2 g_PointerPosition", "vec4(g_PointerPosition, 0.0, 1.0)", {0.25f, 0.75f, 0, 1}},
      {"vec3 g_Screen", "vec4(g_Screen, 1.0)", {800, 400, 2, 1}},
      {"vec4 g_PointerState", "g_PointerState", {1, 1, 1, 0}},
      {"mat4 g_ModelMatrix", "mul(vec4(0.0, 0.0, 0.0, 1.0), g_ModelMatrix)", {300, 200, 10, 1}},
      {"mat3 g_NormalModelMatrix", "vec4(mul(vec3(1.0, 0.0, 0.0), g_NormalModelMatrix), 1.0)", {cosine, sine, 0, 1}},
      {"mat4 g_ModelViewProjectionMatrix",
       "mul(vec4(5.0, 6.0, 7.0, 1.0), g_ModelViewProjectionMatrix)",
       {float(projected.x()), float(projected.y()), float(projected.z()), float(projected.w())}},
      {"mat4 g_ViewportViewProjectionMatrices[6]",
       "mul(vec4(1.0, 2.0, 3.0, 4.0), g_ViewportViewProjectionMatrices[5])",
       {1, 2, 3, 4}},
      {"vec4 g_LPoint_Origin[2]", "g_LPoint_Origin[1]", {2, 3, 4, 5}},
  };
  for (const auto& [declaration, expression, colour] : cases) {
    const Colour painted = Paint(declaration, expression);
    for (std::size_t i = 0; i < 4; ++i)
      EXPECT_NEAR(painted[i], colour[i], 2e-3 * std::max(1.0f, std::abs(colour[i]))) << declaration << " " << i;
  }
}

}  // namespace
}  // namespace zadaradud
