// The steps of a compilation and of a frame that concern videos.
#include <algorithm>

#include "Scene/MetalRender/MetalRenderImpl.h"
#include "Scene/MetalRender/Textures/VideoPlaneSampling.h"
#include "Scene/Scene.h"
#include "Scene/SceneLight.h"

namespace zadaradud::metal {

bool MetalRender::Impl::openVideos(Scene& scene, std::string& error) {
  std::vector<std::string> names;
  const auto add = [&](const std::string& name) {
    const SceneTexture* const texture = Find(scene.textures, name);
    if (texture && texture->isClip && std::ranges::find(names, name) == names.end()) names.push_back(name);
  };
  for (const ScenePassDescription& pass : graph.passes) std::ranges::for_each(pass.textures, add);
  if (std::ranges::any_of(graph.passes, &ScenePassDescription::lightCookieSlots))
    for (const auto& light : scene.lights) add(light->cookie);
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
