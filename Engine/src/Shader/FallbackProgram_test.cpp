#include "Shader/FallbackProgram.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <utility>

#include "Platform/Gpu/Gpu.h"
#include "Shader/ShaderValue.h"

namespace zadaradud::shader {
namespace {

using Pixel = std::array<std::uint8_t, 4>;

TEST(FallbackProgram, IsMadeOnceAndDrawsHalfRed) {
  std::shared_ptr<const SceneMetalProgram> early;
  {
    const std::jthread warmUp = WarmUpTranslator();
    early = FallbackMetalProgram();
  }
  const auto program = FallbackMetalProgram();
  ASSERT_TRUE(program);
  EXPECT_EQ(early, program);
  ASSERT_EQ(program->stages.size(), 2u);

  const auto device = gpu::systemDevice();
  ASSERT_TRUE(device);
  std::string error;
  const auto function = [&](const SceneMetalStage& stage) {
    const auto library = device->makeLibrary(
        {stage.source, {{stage.entryPoint, stage.fragment ? gpu::Stage::Fragment : gpu::Stage::Vertex, stage.spirv}}},
        error);
    EXPECT_TRUE(library) << error;
    return library ? library->function(stage.entryPoint) : nullptr;
  };
  constexpr std::uint32_t kVertices = 30;
  auto input = std::make_shared<gpu::VertexDesc>();
  input->attributes = {{0, gpu::VertexFormat::Float3, 0, kVertices}};
  input->layouts = {{kVertices, 12}};
  gpu::RenderPipelineDesc desc;
  desc.vertex = function(program->stages[0]);
  desc.fragment = function(program->stages[1]);
  desc.input = std::move(input);
  desc.color = gpu::Format::RGBA8;
  const auto pipeline = device->makePipeline(desc, error);
  ASSERT_TRUE(pipeline) << error;

  const auto& bindings = program->stages[0].bindings;
  const auto uniforms = std::ranges::find(bindings, MetalSlotKind::Buffer, &SceneMetalBinding::kind);
  ASSERT_NE(uniforms, bindings.end());

  // A triangle over the left half, twice as large as the matrix then makes it.
  const std::array<float, 9> corners{-2, -6, 0, -2, 6, 0, 0, 0, 0};
  Matrix4d half = Matrix4d::Identity();
  half(0, 0) = half(1, 1) = 0.5;
  const ShaderValue matrix = ShaderValue::fromMatrix(half);
  const auto picture = device->makeTexture({.format = gpu::Format::RGBA8,
                                            .width = 4,
                                            .height = 1,
                                            .usage = gpu::Read | gpu::Target,
                                            .storage = gpu::Storage::Private});
  const auto work = device->makeQueue()->commandBuffer();
  const auto encoder = work->render({.color = {.texture = picture, .load = gpu::Load::Clear}});
  encoder->setPipeline(pipeline);
  encoder->setBytes(gpu::Stage::Vertex, std::as_bytes(matrix.values()), uniforms->slot);
  encoder->setBuffer(gpu::Stage::Vertex, device->makeBuffer(sizeof corners, corners.data()), 0, kVertices);
  encoder->draw(gpu::Prim::Triangles, 0, 3);
  encoder->end();
  work->commit();
  work->wait();

  std::array<Pixel, 4> pixels;
  ASSERT_TRUE(picture->read({.width = 4, .height = 1}, 0, pixels.data(), sizeof pixels, 0));
  EXPECT_NEAR(pixels[0][0], 128, 1);
  EXPECT_EQ((Pixel{0, pixels[0][1], pixels[0][2], pixels[0][3]}), (Pixel{0, 0, 0, 255}));
  EXPECT_EQ(pixels[3], (Pixel{0, 0, 0, 0}));
}

}  // namespace
}  // namespace zadaradud::shader
