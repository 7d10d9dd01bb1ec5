#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Scene/MetalRender/MetalVideoTextures.h"
#include "Scene/MetalRender/SceneTargets.h"
#include "Scene/MetalRender/ShaderReflection.h"
#include "Scene/TextureFormat.h"

namespace zadaradud {
class Scene;
struct SceneLight;
}  // namespace zadaradud

namespace zadaradud::metal {

struct BoundTexture {
  gpu::Ref<gpu::Texture> texture;
  gpu::Ref<gpu::Sampler> sampler;
};

// From the names that passes read to textures and samplers: render targets, picture files, images that are published
// while the scene runs, and the light cookie. On the render thread alone; picture files are shared with other
// renderers (SharedImageCache.h). Nothing here logs: what cannot be had is none.
class SceneTextures {
 public:
  SceneTextures(const GpuContext& gpu, const SceneTargets& targets, const MetalVideoTextures& videos);
  ~SceneTextures();

  // `picture` chooses among the pictures of a sprite sheet. `sampler` may be null.
  gpu::Ref<gpu::Texture> resolve(Scene& scene, std::string_view name, gpu::Ref<gpu::Sampler>* sampler = nullptr,
                                 std::int32_t picture = -1);
  std::size_t pictureCount(std::string_view name) const;  // of a picture file that was resolved
  gpu::Ref<gpu::Sampler> samplerFor(const TextureSample& sample);
  // An empty texture of that kind, for a slot whose own texture does not fit.
  gpu::Ref<gpu::Texture> standIn(MetalDescriptorBinding::Image image);

  // Images published while the scene runs: found once per compilation, uploaded in every frame that changes them.
  void collectRuntimeImages(Scene& scene, std::span<const ScenePassDescription> passes);
  void refreshRuntimeImages(Scene& scene, std::size_t frameSlot);
  // What shows in place of the slot's own texture; none for most slots.
  BoundTexture shownCover(const ScenePassDescription& pass, std::size_t slot);

  // The picture that the scene's light throws. Draws that read it prepare it; then it is refreshed in every frame.
  void prepareLightCookies(Scene& scene);
  bool lightCookiesPrepared() const;
  void refreshLightCookie(Scene& scene);
  const BoundTexture& lightCookie() const;

  void release();  // all that belongs to the compiled graph

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace zadaradud::metal
