#include "Tests/Translation/Effect.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <stdexcept>

#include "backend/MslBackend.h"
#include "base/Names.h"
#include "reflect/ModuleReflector.h"

namespace translation {
namespace {

using xlat::request::StageKind;

constexpr uint32_t kVertexBuffer = 8;

struct Vertex {
  float position[3], normal[3], coordinate[2];
};
constexpr Vertex kCorners[] = {{{-1, 1, 0}, {0, 0, 1}, {0, 0}},
                               {{-1, -1, 0}, {0, 0, 1}, {0, 1}},
                               {{1, 1, 0}, {0, 0, 1}, {1, 0}},
                               {{1, -1, 0}, {0, 0, 1}, {1, 1}}};

template <class T>
T must(T object, const std::string& what) {
  if (!object) throw std::runtime_error(what);
  return object;
}

gpu::Stage gpu_stage(StageKind kind) { return kind == StageKind::Vertex ? gpu::Stage::Vertex : gpu::Stage::Fragment; }

}  // namespace

struct Effect::Stage {
  xlat::response::StagePayload payload;
  xlat::reflection::Reflection reflection;
};

Picture painted(uint32_t width, uint32_t height, const std::function<Colour(float u, float v)>& colour) {
  Picture picture{width, height, {}};
  for (uint32_t y = 0; y < height; ++y)
    for (uint32_t x = 0; x < width; ++x)
      picture.pixels.push_back(colour((float(x) + 0.5f) / float(width), (float(y) + 0.5f) / float(height)));
  return picture;
}

Effect::Effect(gpu::Ref<gpu::Device> device, std::string_view vertex, std::string_view fragment,
               std::vector<uint8_t> planar_slots)
    : device_(std::move(device)) {
  auto program = xlat::legalize::legalize(
      {.vertex = vertex, .fragment = fragment, .planar_slots = std::move(planar_slots), .high_bindings = true});
  if (!program) throw std::runtime_error(program.error().message());
  layout_ = std::move(program->layout);
  for (const auto* legal : {&*program->vertex, &*program->fragment}) {
    auto compiled = xlat::backend::compile_glsl(legal->kind, legal->text);
    if (!compiled) throw std::runtime_error(compiled.error().text() + legal->text);
    auto reflection = xlat::reflect::reflect_module(legal->kind, compiled->module, {});
    if (!reflection) throw std::runtime_error(reflection.error().message);
    for (const auto& block : reflection->uniform_blocks) uniforms_.resize(block.size);
    stages_.push_back(std::make_shared<Stage>(Stage{std::move(compiled->payload), *std::move(reflection)}));
  }
}

void Effect::set(std::string_view uniform, const std::vector<float>& values) {
  for (const auto& stage : stages_) {
    for (const auto& block : stage->reflection.uniform_blocks) {
      const auto member = std::ranges::find(block.members, uniform, &xlat::reflection::BlockMember::name);
      if (member == block.members.end()) continue;
      const size_t elements = std::max(member->array_count, 1u), count = values.size() / elements;
      for (size_t i = 0; i < elements; ++i)
        std::memcpy(&uniforms_.at(member->offset + i * member->array_stride), &values[i * count],
                    count * sizeof(float));
      return;
    }
  }
  throw std::runtime_error("no uniform " + std::string(uniform));
}

void Effect::bind(const std::string& texture, gpu::Ref<gpu::Texture> content, const gpu::SamplerDesc& sampler) {
  bound_[texture] = {std::move(content), must(device_->makeSampler(sampler), "sampler")};
}

void Effect::bind(const std::string& texture, const Picture& content, const gpu::SamplerDesc& sampler) {
  std::vector<std::array<uint16_t, 4>> texels;
  for (const Colour& pixel : content.pixels) {
    auto& texel = texels.emplace_back();
    for (size_t i = 0; i < 4; ++i) texel[i] = uint16_t(std::lround(std::clamp(pixel[i], 0.0f, 1.0f) * 65535));
  }
  auto made =
      must(device_->makeTexture({.format = gpu::Format::RGBA16, .width = content.width, .height = content.height}),
           "texture");
  made->write({.width = content.width, .height = content.height}, 0, texels.data(), content.width * 8, 0);
  bind(texture, std::move(made), sampler);
}

gpu::Ref<gpu::RenderPipeline> Effect::pipeline() {
  auto input = std::make_shared<gpu::VertexDesc>();
  input->layouts = {{kVertexBuffer, sizeof(Vertex)}};
  for (const auto& plan : layout_.inputs) {
    const bool is_coordinate = plan.name == "a_TexCoord";
    const size_t offset = is_coordinate             ? offsetof(Vertex, coordinate)
                          : plan.name == "a_Normal" ? offsetof(Vertex, normal)
                                                    : offsetof(Vertex, position);
    input->attributes.push_back({plan.location, is_coordinate ? gpu::VertexFormat::Float2 : gpu::VertexFormat::Float3,
                                 uint32_t(offset), kVertexBuffer});
  }

  gpu::RenderPipelineDesc desc;
  std::string error;
  for (const auto& stage : stages_) {
    const auto& payload = stage->payload;
    const auto library = device_->makeLibrary(
        {.text = payload.msl_source, .entries = {{payload.entry_point, gpu_stage(payload.kind), payload.spirv}}},
        error);
    (payload.kind == StageKind::Vertex ? desc.vertex : desc.fragment) =
        must(library, error)->function(payload.entry_point);
  }
  desc.input = std::move(input);
  desc.color = gpu::Format::RGBA16;
  return must(device_->makePipeline(desc, error), error);
}

Picture Effect::draw(uint32_t width, uint32_t height) {
  const auto target = must(device_->makeTexture({.format = gpu::Format::RGBA16,
                                                 .width = width,
                                                 .height = height,
                                                 .usage = gpu::Read | gpu::Target,
                                                 .storage = gpu::Storage::Private}),
                           "target");
  const auto buffer = must(must(device_->makeQueue(), "queue")->commandBuffer(), "command buffer");
  const auto encoder = buffer->render({.color = {.texture = target, .load = gpu::Load::Clear}});
  encoder->setPipeline(pipeline());
  encoder->setBytes(gpu::Stage::Vertex, std::as_bytes(std::span(kCorners)), kVertexBuffer);
  for (const auto& stage : stages_) {
    for (const auto& binding : stage->payload.bindings) {
      const gpu::Stage kind = gpu_stage(stage->payload.kind);
      if (binding.slot_kind == xlat::binding::SlotKind::Buffer) encoder->setBytes(kind, uniforms_, binding.slot);
      for (const auto& [name, bound] : bound_) {
        if (binding.name == name) encoder->setTexture(kind, bound.texture, binding.slot);
        if (binding.name == xlat::names::sampler_name(name)) encoder->setSampler(kind, bound.sampler, binding.slot);
      }
    }
  }
  encoder->draw(gpu::Prim::TriangleStrip, 0, 4);
  encoder->end();
  buffer->commit();

  std::vector<std::array<uint16_t, 4>> texels(size_t(width) * height);
  if (!target->read({.width = width, .height = height}, 0, texels.data(), width * 8, 0))
    throw std::runtime_error("the picture cannot be read");
  Picture picture{width, height, {}};
  for (const auto& texel : texels) {
    Colour& pixel = picture.pixels.emplace_back();
    for (size_t i = 0; i < 4; ++i) pixel[i] = float(texel[i]) / 65535;
  }
  return picture;
}

}  // namespace translation
