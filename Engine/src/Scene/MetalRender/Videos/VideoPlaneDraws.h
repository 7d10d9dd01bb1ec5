// Spares videos their conversion to RGB. Once a variant of a layer's shader that reads the decoded planes has been
// translated, its pipelines are built on a thread that no frame waits for, and the pass draws with it from then on.
// Whatever goes wrong here leaves a pass with its ordinary draw. On the render thread.
#pragma once

#include <cstddef>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Platform/Dispatch/SerialQueue.h"
#include "Scene/MetalRender/Draws/DrawPreparation.h"
#include "Scene/MetalRender/MetalVideoTextures.h"
#include "Scene/MetalRender/Passes/CompiledGraph.h"

namespace zadaradud {
struct SceneMetalVideoPlaneVariant;
}

namespace zadaradud::metal {

class VideoPlaneDraws {
 public:
  VideoPlaneDraws(const GpuContext& gpu, CompiledGraph& graph, const SceneTargets& targets, SceneTextures& textures,
                  const DrawPreparation& draws, MetalVideoTextures& videos)
      : gpu_(gpu), graph_(graph), targets_(targets), textures_(textures), draws_(draws), videos_(videos) {}

  // In each frame, before the videos take their pictures: installs what was built, asks for what can be, and tells the
  // videos how they will be read, if at all.
  void pumpVideoPlaneVariants(const Scene& scene, bool sampling);
  // And after: decides which passes draw from planes.
  void selectVideoPlaneDraws(bool sampling, std::size_t frameSlot);

  VideoImportPath framePathReport(bool sampling) const;

  void release();  // with the graph; what is still being built for it finds nobody

 private:
  struct VariantPipelineMailbox;

  bool collectPipelines(const Scene& scene);
  VideoPlaneState requestPipelines(std::size_t row);
  std::string fill(VideoPlaneDraw& draw, const Scene& scene, const ScenePassDescription& description,
                   const SceneMetalVideoPlaneVariant& variant);
  void updateVideoDemand(const Scene& scene, bool sampling);
  void tellWhichAreRead();

  const GpuContext& gpu_;
  CompiledGraph& graph_;
  const SceneTargets& targets_;
  SceneTextures& textures_;
  const DrawPreparation& draws_;
  MetalVideoTextures& videos_;

  std::optional<bool> demandedWithSampling_;
  std::map<std::string, std::vector<std::size_t>> readers_;  // by video, the passes
  std::shared_ptr<VariantPipelineMailbox> mailbox_;          // of this graph, from its first request on
  std::optional<dispatch::SerialQueue> queue_;
};

}  // namespace zadaradud::metal
