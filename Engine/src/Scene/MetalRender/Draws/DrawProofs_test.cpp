#include "Scene/MetalRender/Draws/DrawProofs.h"

#include <gtest/gtest.h>

#include <bit>
#include <functional>
#include <limits>

#include "Scene/MetalRender/Passes/ScenePassDescription.h"

namespace zadaradud::metal {
namespace {

// A quad over the whole target, in a colour of its uniforms.
struct Draw {
  Draw() {
    reflection.uniformBlocks = {{.size = 80,
                                 .members = {{"matrix", {.offset = 0, .size = 64, .elementCount = 16}},
                                             {"colour", {.offset = 64, .size = 16, .elementCount = 4}}}}};
    reflection.vertexInputs = {{"a_Position", 0, "r32g32b32_sfloat"}};
    reflection.vertexPosition = {"a_Position", "matrix"};
    reflection.fragmentAlwaysWrites = true;
    for (std::uint32_t c = 0; c < 4; ++c)
      reflection.fragmentColour[c] = {{{"colour", c}, {.constantBits = std::bit_cast<std::uint32_t>(2.0f)}}};
    SceneVertexArray vertices({{"a_TexCoord", VertexType::Float2}, {"a_Position", VertexType::Float3}}, 4);
    for (const float x : {-1.f, 1.f})
      for (const float y : {-1.f, 1.f}) vertices.AddVertex(std::array{9.f, 9.f, x, y, 0.f}.data());
    submesh.AddVertexArray(std::move(vertices));
  }

  void index(std::array<std::uint16_t, 6> indices) {
    submesh.AddIndexArray(SceneIndexArray(std::span<const std::uint16_t>(indices)));
  }
  gpu::Bytes block() const { return std::as_bytes(std::span(uniforms)); }
  std::optional<OverwriteProof> overwriteProof() const {
    const auto quad = PlacedQuad::Prepare(reflection, submesh);
    return quad ? OverwriteProof::Prepare(pass, reflection, *quad) : std::nullopt;
  }

  ScenePassDescription pass{.kind = MetalPassKind::Draw, .blendMode = BlendMode::Normal};
  MetalShaderReflection reflection;
  SceneMesh::Submesh submesh;
  gpu::TextureDesc target{.format = gpu::Format::RGBA8, .width = 8, .height = 8};
  std::array<float, 20> uniforms{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 1, 1, 1, 0};
};

struct Case {
  const char* name;
  bool holds;
  std::function<void(Draw&)> change;
};

TEST(OverwriteProof, HoldsForAQuadThatReplacesEveryPixel) {
  const Case cases[] = {{"as it is", true, [](Draw&) {}},
                        {"with indices", true,
                         [](Draw& d) {
                           d.index({3, 1, 0, 0, 2, 3});
                         }},
                        {"floats without blending", true,
                         [](Draw& d) { d.target.format = gpu::Format::RGBA16F, d.pass.blendMode = BlendMode::None; }},
                        {"floats with blending", false, [](Draw& d) { d.target.format = gpu::Format::RGBA16F; }},
                        {"one triangle twice", false,
                         [](Draw& d) {
                           d.index({0, 1, 2, 0, 1, 2});
                         }},
                        {"a vertex that is not there", false,
                         [](Draw& d) {
                           d.index({0, 1, 2, 1, 2, 7});
                         }},
                        {"half of the viewport", false, [](Draw& d) { d.pass.viewport.width = 0.5f; }},
                        {"translucent", false, [](Draw& d) { d.pass.blendMode = BlendMode::Translucent; }},
                        {"without alpha", false, [](Draw& d) { d.pass.writesAlpha = false; }},
                        {"may discard", false, [](Draw& d) { d.reflection.fragmentAlwaysWrites = false; }},
                        {"a matrix beyond the block", false, [](Draw& d) { d.reflection.uniformBlocks[0].size = 60; }}};
  for (const Case& c : cases) {
    Draw draw;
    c.change(draw);
    auto proof = draw.overwriteProof();
    EXPECT_EQ(proof && proof->holds(draw.target, draw.block()), c.holds) << c.name;
  }
}

TEST(OverwriteProof, FollowsTheMatrixFromFrameToFrame) {
  Draw draw;
  auto proof = draw.overwriteProof();
  ASSERT_TRUE(proof);
  for (const float shift : {0.f, 0.5f, 0.5f, 0.f}) {
    draw.uniforms[12] = shift;
    EXPECT_EQ(proof->holds(draw.target, draw.block()), shift == 0);
  }
}

TEST(PlacedQuad, MissesThePictureWhenItLiesBeyondOneEdge) {
  const Draw draw;
  const auto quad = PlacedQuad::Prepare(draw.reflection, draw.submesh);
  ASSERT_TRUE(quad);
  const std::tuple<float, float, bool> places[] = {{0, 0, false},    {1.9f, 0, false}, {2.1f, 0, true},
                                                   {-2.1f, 0, true}, {0, 2.1f, true},  {1.5f, -2.1f, true}};
  for (const auto& [x, y, misses] : places) {
    Draw moved;
    moved.uniforms[12] = x;
    moved.uniforms[13] = y;
    EXPECT_EQ(quad->misses(moved.block()), misses) << x << ", " << y;
  }
  EXPECT_FALSE(quad->misses({})) << "no matrix";
}

TEST(NoopProof, HoldsWhileAPlainColourHasNoOpacity) {
  const Case cases[] = {
      {"as it is", true, [](Draw&) {}},
      {"a little opacity", false, [](Draw& d) { d.uniforms[19] = 1e-6f; }},
      {"an infinite colour", false, [](Draw& d) { d.uniforms[16] = std::numeric_limits<float>::infinity(); }},
      {"a colour that overflows", false, [](Draw& d) { d.uniforms[17] = 3e38f; }},
      {"no number", false, [](Draw& d) { d.uniforms[18] = std::numeric_limits<float>::quiet_NaN(); }},
      {"a target of floats", false, [](Draw& d) { d.target.format = gpu::Format::RGBA16F; }},
      {"replacing", false, [](Draw& d) { d.pass.blendMode = BlendMode::Normal; }},
      {"writing depth", false, [](Draw& d) { d.pass.depthWrite = true; }},
      {"a colour from a texture", false, [](Draw& d) { d.reflection.fragmentColour[0].reset(); }}};
  for (const Case& c : cases) {
    Draw draw;
    draw.pass.blendMode = BlendMode::Translucent;
    c.change(draw);
    const auto proof = NoopProof::Prepare(draw.pass, draw.reflection);
    EXPECT_EQ(proof && proof->holds(draw.target, draw.block()), c.holds) << c.name;
  }
}

}  // namespace
}  // namespace zadaradud::metal
