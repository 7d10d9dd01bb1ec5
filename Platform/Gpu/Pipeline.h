// From shader text to something that draws: libraries, their functions, pipelines, and the archive that keeps pipelines
// between two runs of the program.
//
// Shaders name what they bind by argument-table numbers, written in their SPIR-V decorations:
//   set      0 vertex, 1 fragment, 2 compute
//   binding  buffer index, 32 + texture index, 160 + sampler index
// Encoders bind by the same indices. Vertex arrays share the index space of the vertex stage's buffers.
#pragma once
#include <string>
#include <vector>

#include "Platform/Gpu/Resources.h"

namespace gpu {

inline constexpr uint32_t kTextureBinding = 32;
inline constexpr uint32_t kSamplerBinding = 160;

struct EntryPoint {
  std::string name;
  Stage stage{};
  std::vector<uint32_t> spirv;
};

// The text is the identity of a library, for caches and reports; the entries are what runs.
struct LibrarySource {
  std::string text;
  std::vector<EntryPoint> entries;
};

struct Function : Object {};

struct Library : Object {
  virtual Ref<Function> function(std::string_view name) = 0;  // none for an unknown name
};

struct VertexAttribute {
  uint32_t location = 0;
  VertexFormat format{};
  uint32_t offset = 0, buffer = 0;
  bool operator==(const VertexAttribute&) const = default;
};
struct VertexLayout {
  uint32_t buffer = 0, stride = 0;
  bool operator==(const VertexLayout&) const = default;
};
struct VertexDesc {
  std::vector<VertexAttribute> attributes;
  std::vector<VertexLayout> layouts;
  bool operator==(const VertexDesc&) const = default;
};

struct BlendDesc {
  bool on = false;
  BlendOp rgbOp{}, alphaOp{};
  Factor srcRgb = Factor::One, dstRgb{}, srcAlpha = Factor::One, dstAlpha{};
  bool operator==(const BlendDesc&) const = default;
};

struct RenderPipelineDesc;

// Pipelines that an earlier run has compiled. One that was opened from a file speeds up the pipelines made with it; one
// that was filled with add() can be saved. Not safe for two threads at once: its users keep it on one queue.
struct Archive : Object {
  virtual bool add(const RenderPipelineDesc&, std::string& error) = 0;
  virtual bool save(const std::string& path, std::string& error) = 0;
  virtual uint64_t hits() const = 0;  // pipelines made so far that the loaded file knew
};

struct RenderPipelineDesc {
  Ref<Function> vertex, fragment;
  Ref<const VertexDesc> input;
  BlendDesc blend;
  Format color = Format::Invalid, depth = Format::Invalid;
  uint32_t samples = 1;
  uint32_t writeMask = 15;  // 15 all channels, 14 all but alpha
  bool alphaToCoverage = false;
  std::vector<Ref<Archive>> archives;
  std::string label;
};

struct RenderPipeline : Object {};

struct ComputePipeline : Object {
  virtual uint32_t executionWidth() const = 0;
  virtual uint32_t maxThreads() const = 0;
};

}  // namespace gpu
