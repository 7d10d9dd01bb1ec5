#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>

#include "Scene/MetalRender/Draws/BlendState.h"
#include "Scene/MetalRender/Draws/PipelineArchives.h"
#include "Shader/SceneMetalProgram.h"
#include "Utils/StringMap.h"

namespace zadaradud::metal {

// What a pipeline is made from, in brief. Equal keys stand for equal pipelines.
struct MetalPipelineKey {
  std::uint64_t programId = 0;       // ProgramContentId of its stages
  std::uint64_t vertexLayoutId = 0;  // VertexLayoutId of its vertices
  MetalBlendState blend;
  gpu::Format colorPixelFormat = gpu::Format::Invalid;  // Invalid: draws depth alone
  gpu::Format depthPixelFormat = gpu::Format::Invalid;  // Invalid: there is no depth attachment
  std::uint32_t sampleCount = 1;
  bool writesAlpha = true;

  bool operator==(const MetalPipelineKey&) const = default;
};

struct MetalPipelineKeyHash {
  std::size_t operator()(const MetalPipelineKey& key) const;
};

std::uint64_t ProgramContentId(std::span<const SceneMetalStage> stages);
std::uint64_t VertexLayoutId(const gpu::VertexDesc& vertices);

struct MetalPipelineArchiveStatus {
  bool archiveLoaded = false;           // some file of an earlier run was of use
  std::uint64_t pipelinesQueued = 0;    // handed over to be kept
  std::uint64_t archivesPublished = 0;  // files written
};

// The compiled shaders and pipelines of all renderers in the process. They stay when a renderer goes, so a scene that
// is loaded again finds them. Any thread; nothing waits while another thread compiles.
//
// Both functions answer none with a text for a person, and try again when they are asked again.
class MetalProgramCache {
 public:
  static MetalProgramCache& shared();
  explicit MetalProgramCache(std::unique_ptr<PipelineArchives> archives) : archives_(std::move(archives)) {}

  gpu::Ref<gpu::Library> libraryFor(gpu::Device& device, const SceneMetalStage& stage, std::string& error);

  // `archiveFolder` is where pipelines are kept for the next run of the program; "" keeps none.
  gpu::Ref<gpu::RenderPipeline> pipelineFor(gpu::Device& device, const MetalPipelineKey& key,
                                            std::span<const SceneMetalStage> stages,
                                            const gpu::Ref<const gpu::VertexDesc>& vertices,
                                            const std::string& archiveFolder, std::string& error);

  MetalPipelineArchiveStatus archiveStatus();

 private:
  struct DeviceEntry {
    StringMap<gpu::Ref<gpu::Library>> libraries;  // by source text
    std::unordered_map<MetalPipelineKey, gpu::Ref<gpu::RenderPipeline>, MetalPipelineKeyHash> pipelines;
  };

  bool findFunctions(gpu::Device& device, std::span<const SceneMetalStage> stages, gpu::RenderPipelineDesc& desc,
                     std::string& error);

  std::mutex mutex_;  // guards the devices, and is never held while something is compiled
  std::unordered_map<std::uint64_t, DeviceEntry> devices_;
  std::unique_ptr<PipelineArchives> archives_;
};

MetalPipelineArchiveStatus MetalPipelineArchiveStatusForDiagnostics();

}  // namespace zadaradud::metal
