// Point geometry on its whole way: from a request to the quads that it makes of points.
#include <gtest/gtest.h>

#include <array>
#include <cstring>
#include <stdexcept>
#include <string>
#include <vector>

#include "Platform/Gpu/Gpu.h"
#include "documents/TestRequest.h"
#include "pipeline/Pipeline.h"
#include "source/TestIncludes.h"

namespace translation {
namespace {

using xlat::request::StageKind;

constexpr uint32_t kSide = 100, kPoints = 10;  // pixels, and points in a row
constexpr uint32_t kVertexBuffer = 8;

struct Vertex {
  float position[3];
  float corner[4];  // which vertex of the point's this is, in x
};

// Ten rows of ten points, each in the middle of its ten by ten pixels. The stage makes four vertices of a point, and
// two triangles take them in this order.
std::vector<Vertex> points() {
  std::vector<Vertex> vertices;
  for (uint32_t y = 0; y < kPoints; ++y)
    for (uint32_t x = 0; x < kPoints; ++x)
      for (const float corner : {0.0f, 1.0f, 2.0f, 2.0f, 1.0f, 3.0f})
        vertices.push_back({{(float(x) + 0.5f) / 5 - 1, 1 - (float(y) + 0.5f) / 5, 0}, {corner, 0, 0, 0}});
  return vertices;
}

xlat::pipeline::CompiledProgram quads() {
  auto request = xlat::program_request(R"(
attribute vec3 a_Position;
varying vec2 v_Half;
varying vec4 v_Color;
void main() {
	gl_Position = vec4(a_Position, 1.0);
	v_Half = vec2(0.06, 0.04);
	v_Color = vec4(a_Position.xy * 0.5 + 0.5, 0.0, 1.0);
}
)",
                                       R"(
varying vec4 v_Color;
void main() { gl_FragColor = v_Color; }
)");
  request.point_geometry = {{.source = R"(
#define CORNERS 4
in vec4 gl_Position;
in vec2 v_Half;
in vec4 v_Color;
out vec4 gl_Position;
out vec4 v_Color;
[maxvertexcount(CORNERS)]
void main() {
	for (int i = 0; i < CORNERS; ++i) {
		PS_INPUT v;
		vec2 side = vec2(i < 2 ? -1.0 : 1.0, i == 0 || i == 2 ? -1.0 : 1.0);
		v.gl_Position = IN[0].gl_Position + vec4(side * IN[0].v_Half, 0.0, 0.0);
		v.v_Color = IN[0].v_Color;
		OUT.Append(v);
	}
}
)",
                             .output_index_attribute = "a_Corner",
                             .max_vertices = 4}};
  xlat::TestIncludes none;
  auto program = xlat::pipeline::compile(xlat::valid(std::move(request)), none);
  if (!program) throw std::runtime_error(program.error().text());
  return *std::move(program);
}

gpu::Ref<gpu::RenderPipeline> pipeline(gpu::Device& device, const xlat::pipeline::CompiledProgram& program) {
  auto input = std::make_shared<gpu::VertexDesc>();
  input->layouts = {{kVertexBuffer, sizeof(Vertex)}};
  for (const auto& each : program.reflection.vertex_inputs)
    input->attributes.push_back(
        each.name == "a_Corner"
            ? gpu::VertexAttribute{each.location, gpu::VertexFormat::Float4, offsetof(Vertex, corner), kVertexBuffer}
            : gpu::VertexAttribute{each.location, gpu::VertexFormat::Float3, 0, kVertexBuffer});
  gpu::RenderPipelineDesc desc;
  std::string error;
  for (const auto& [payload, legal_text] : program.stages) {
    const bool is_vertex = payload.kind == StageKind::Vertex;
    const auto library = device.makeLibrary(
        {.text = payload.msl_source,
         .entries = {{payload.entry_point, is_vertex ? gpu::Stage::Vertex : gpu::Stage::Fragment, payload.spirv}}},
        error);
    if (!library) throw std::runtime_error(error);
    (is_vertex ? desc.vertex : desc.fragment) = library->function(payload.entry_point);
  }
  desc.input = std::move(input);
  desc.color = gpu::Format::RGBA8;
  auto made = device.makePipeline(desc, error);
  if (!made) throw std::runtime_error(error);
  return made;
}

TEST(PointGeometry, MakesAQuadOfEveryPoint) {
  const auto device = gpu::systemDevice();
  ASSERT_TRUE(device);
  const auto target = device->makeTexture({.format = gpu::Format::RGBA8,
                                           .width = kSide,
                                           .height = kSide,
                                           .usage = gpu::Read | gpu::Target,
                                           .storage = gpu::Storage::Private});
  const std::vector<Vertex> vertices = points();
  const auto buffer = device->makeQueue()->commandBuffer();
  const auto encoder = buffer->render({.color = {.texture = target, .load = gpu::Load::Clear}});
  encoder->setPipeline(pipeline(*device, quads()));
  encoder->setBuffer(gpu::Stage::Vertex, device->makeBuffer(vertices.size() * sizeof(Vertex), vertices.data()), 0,
                     kVertexBuffer);
  encoder->draw(gpu::Prim::Triangles, 0, uint32_t(vertices.size()));
  encoder->end();
  buffer->commit();

  std::vector<std::array<uint8_t, 4>> pixels(kSide * kSide);
  ASSERT_TRUE(target->read({.width = kSide, .height = kSide}, 0, pixels.data(), kSide * 4, 0));
  // Six pixels wide and four high, around the middle of ten.
  for (uint32_t y = 0; y < kSide; ++y) {
    for (uint32_t x = 0; x < kSide; ++x) {
      const auto& pixel = pixels[y * kSide + x];
      const bool is_covered = x % 10 >= 2 && x % 10 < 8 && y % 10 >= 3 && y % 10 < 7;
      ASSERT_EQ(pixel[3], is_covered ? 255 : 0) << x << ',' << y;
      if (!is_covered) continue;
      ASSERT_NEAR(pixel[0], (float(x / 10) + 0.5f) * 25.5f, 1.1f) << x << ',' << y;
      ASSERT_NEAR(pixel[1], 255 - (float(y / 10) + 0.5f) * 25.5f, 1.1f) << x << ',' << y;
    }
  }
}

}  // namespace
}  // namespace translation
