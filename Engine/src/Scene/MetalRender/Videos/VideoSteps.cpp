// The steps of a compilation and of a frame that concern videos.
#include <algorithm>

#include "Scene/MetalRender/MetalRenderImpl.h"
#include "Scene/MetalRender/Textures/VideoPlaneSampling.h"
#include "Scene/Scene.h"

namespace zadaradud::metal {

bool MetalRender::Impl::openVideos(Scene& scene, std::string& error) {
  std::vector<std::string> names;
  for (const ScenePassDescription& pass : graph.passes) {
    for (const std::string& name : pass.textures) {
      const SceneTexture* const texture = Find(scene.textures, name);
      if (texture && texture->isClip && std::ranges::find(names, name) == names.end()) names.push_back(name);
    }
  }
  videos.configure(gpu.device);
  return videos.prepare(scene, names, error);
}

bool MetalRender::Impl::refreshVideos(Scene& scene, gpu::CommandBuffer& commands, std::string& error) {
  const bool sampling = MetalVideoPlaneSamplingEnabled();
  planeDraws.pumpVideoPlaneVariants(scene, sampling);
  if (!videos.beginFrame(scene, commands, error)) return false;
  planeDraws.selectVideoPlaneDraws(sampling, slots.current());
  videoPath.store(static_cast<std::uint8_t>(planeDraws.framePathReport(sampling)), std::memory_order_release);
  return true;
}

}  // namespace zadaradud::metal
