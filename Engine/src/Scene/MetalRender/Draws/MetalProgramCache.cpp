#include "Scene/MetalRender/Draws/MetalProgramCache.h"

#include "Shader/CompileTranslatorShader.h"

namespace zadaradud::metal {
namespace {

// Beyond these, things are still made, but not kept.
constexpr std::size_t kMostLibraries = 256;
constexpr std::size_t kMostPipelines = 512;

class Fnv {
 public:
  void add(std::string_view bytes) {
    for (const char c : bytes) add(static_cast<unsigned char>(c));
  }
  void add(std::uint64_t value) { hash_ = (hash_ ^ value) * 1099511628211; }
  std::uint64_t value() const { return hash_; }

 private:
  std::uint64_t hash_ = 14695981039346656037u;
};

// What the table holds already wins, so that equal things are one object.
template <class Table, class Key, class Value>
Value Keep(Table& table, std::size_t most, const Key& key, Value value) {
  const auto known = table.find(key);
  if (known != table.end()) return known->second;
  if (table.size() < most) table.emplace(key, value);
  return value;
}

}  // namespace

std::size_t MetalPipelineKeyHash::operator()(const MetalPipelineKey& key) const {
  std::uint64_t h = 0xcbf29ce484222325;
  const MetalBlendState& blend = key.blend;
  for (const std::uint64_t v :
       {key.programId, key.vertexLayoutId, std::uint64_t(key.colorPixelFormat), std::uint64_t(key.depthPixelFormat),
        std::uint64_t(key.sampleCount), std::uint64_t(key.writesAlpha), std::uint64_t(blend.on),
        std::uint64_t(blend.rgbOp), std::uint64_t(blend.alphaOp), std::uint64_t(blend.srcRgb),
        std::uint64_t(blend.dstRgb), std::uint64_t(blend.srcAlpha), std::uint64_t(blend.dstAlpha),
        std::uint64_t(blend.alphaToCoverage)})
    h ^= v + 0x9e3779b97f4a7c15 + (h << 6) + (h >> 2);
  return h;
}

std::uint64_t ProgramContentId(std::span<const SceneMetalStage> stages) {
  Fnv hash;
  for (const SceneMetalStage& stage : stages) {
    hash.add(stage.fragment);
    hash.add(stage.entryPoint);
    hash.add(stage.languageVersion);
    hash.add(stage.source);
  }
  return hash.value();
}

std::uint64_t VertexLayoutId(const gpu::VertexDesc& vertices) {
  Fnv hash;
  for (const gpu::VertexLayout& layout : vertices.layouts) {
    hash.add(layout.buffer);
    hash.add(layout.stride);
  }
  for (const gpu::VertexAttribute& attribute : vertices.attributes) {
    hash.add(attribute.location);
    hash.add(std::uint64_t(attribute.format));
    hash.add(attribute.offset);
    hash.add(attribute.buffer);
  }
  return hash.value();
}

MetalProgramCache& MetalProgramCache::shared() {
  // Its pipelines are never destroyed: when the process ends, parts of the driver may go before them.
  static auto& cache =
      *new MetalProgramCache(std::make_unique<PipelineArchives>(shader::TranslatorShaderCacheIdentity()));
  static const std::unique_ptr<PipelineArchives, void (*)(PipelineArchives*)> stopped(
      cache.archives_.get(), [](PipelineArchives* archives) { archives->stop(); });
  return cache;
}

gpu::Ref<gpu::Library> MetalProgramCache::libraryFor(gpu::Device& device, const SceneMetalStage& stage,
                                                     std::string& error) {
  {
    std::lock_guard lock(mutex_);
    if (const auto* known = Find(devices_[device.id()].libraries, stage.source)) return *known;
  }
  std::string reason;
  auto library = device.makeLibrary(
      {.text = stage.source,
       .entries = {{stage.entryPoint, stage.fragment ? gpu::Stage::Fragment : gpu::Stage::Vertex, stage.spirv}}},
      reason);
  if (!library) {
    error = "a shader could not be compiled by Metal: " + (reason.empty() ? "unknown error" : reason);
    return nullptr;
  }
  std::lock_guard lock(mutex_);
  return Keep(devices_[device.id()].libraries, kMostLibraries, stage.source, std::move(library));
}

gpu::Ref<gpu::RenderPipeline> MetalProgramCache::pipelineFor(gpu::Device& device, const MetalPipelineKey& key,
                                                             std::span<const SceneMetalStage> stages,
                                                             const gpu::Ref<const gpu::VertexDesc>& vertices,
                                                             const std::string& archiveFolder, std::string& error) {
  {
    std::lock_guard lock(mutex_);
    const auto& pipelines = devices_[device.id()].pipelines;
    if (const auto known = pipelines.find(key); known != pipelines.end()) return known->second;
  }
  gpu::RenderPipelineDesc desc{.input = vertices,
                               .blend = key.blend,
                               .color = key.colorPixelFormat,
                               .depth = key.depthPixelFormat,
                               .samples = key.sampleCount,
                               .writeMask = key.writesAlpha ? 15u : 14u,
                               .alphaToCoverage = key.blend.alphaToCoverage};
  if (!findFunctions(device, stages, desc, error)) return nullptr;
  if (!archiveFolder.empty()) {
    if (auto archive = archives_->open(device, archiveFolder)) desc.archives = {std::move(archive)};
  }
  std::string reason;
  auto pipeline = device.makePipeline(desc, reason);
  if (!pipeline) {
    error = "a shader pipeline could not be created: " + (reason.empty() ? "unknown error" : reason);
    return nullptr;
  }
  if (!archiveFolder.empty()) archives_->collect(device, archiveFolder, MetalPipelineKeyHash()(key), std::move(desc));

  std::lock_guard lock(mutex_);
  return Keep(devices_[device.id()].pipelines, kMostPipelines, key, std::move(pipeline));
}

bool MetalProgramCache::findFunctions(gpu::Device& device, std::span<const SceneMetalStage> stages,
                                      gpu::RenderPipelineDesc& desc, std::string& error) {
  for (const SceneMetalStage& stage : stages) {
    const auto library = libraryFor(device, stage, error);
    if (!library) return false;
    auto function = library->function(stage.entryPoint);
    if (!function) {
      error = "a translated shader has no entry point named " + stage.entryPoint;
      return false;
    }
    (stage.fragment ? desc.fragment : desc.vertex) = std::move(function);
  }
  if (desc.vertex && desc.fragment) return true;
  error = "a translated shader is missing a stage";
  return false;
}

MetalPipelineArchiveStatus MetalProgramCache::archiveStatus() {
  return {archives_->anyLoaded(), archives_->pipelinesQueued(), archives_->filesPublished()};
}

MetalPipelineArchiveStatus MetalPipelineArchiveStatusForDiagnostics() {
  return MetalProgramCache::shared().archiveStatus();
}

}  // namespace zadaradud::metal
