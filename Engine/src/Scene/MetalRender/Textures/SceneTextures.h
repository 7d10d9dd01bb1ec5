#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Scene/MetalRender/MetalVideoTextures.h"
#include "Scene/MetalRender/Targets/SceneTargets.h"
#include "Scene/TextureFormat.h"
#include "Utils/StringMap.h"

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
// renderers (SharedImageCache.h). Nothing here logs: what cannot be had is none, and reads as zeros when it is bound.
class SceneTextures {
 public:
  using Texture = gpu::Ref<gpu::Texture>;
  using Sampler = gpu::Ref<gpu::Sampler>;

  SceneTextures(const GpuContext& gpu, const SceneTargets& targets, const MetalVideoTextures& videos)
      : gpu_(gpu), targets_(targets), videos_(videos) {}

  // `picture` chooses among the pictures of a sprite sheet. `sampler` may be null. Where a draw shows the texture, as
  // SmallPictures.h has it, the sampler reads its smaller levels, too.
  Texture resolve(Scene& scene, std::string_view name, Sampler* sampler = nullptr, std::int32_t picture = -1,
                  bool shows = false);
  bool mayComeLater(std::string_view name) const { return videos_.owns(name); }
  Sampler doWithout(std::string_view name);               // a picture that cannot be had; no frame looks for it again
  std::size_t pictureCount(std::string_view name) const;  // of a picture file that was resolved
  // A clip, or an image that is published while the scene runs: its revision tells the pictures apart that were
  // uploaded, however many were published.
  bool mayBecomeAnother(std::string_view name) const { return videos_.owns(name) || runtimeImages_.contains(name); }
  std::uint64_t revisionOf(std::string_view name) const;
  Texture emptyDepth();  // for a shader that compares with a texture that holds no depth: nothing is in shadow

  enum class Levels : std::uint8_t {
    Blended,
    Largest,      // whatever the size
    WhereNeeded,  // one at a time, and the largest down to half its size
  };
  Sampler samplerFor(const TextureSample& sample, Levels levels = Levels::Blended);
  Sampler withHardPixels(const Sampler& like);
  Sampler withinEdges(const Sampler& like);        // mixes nothing of a picture's far side into its edges
  Sampler chromaSamplerFor(TextureSample sample);  // smooth, whatever the picture asks for: the plane is half its size

  // Has the picture files of a graph read on other threads, in the order of its passes, while its draws are prepared.
  // Those that the graph before showed, and that are still the same, are taken over as they are.
  void readPicturesAhead(Scene& scene, std::span<const ScenePassDescription> passes);

  // Images published while the scene runs: found once per compilation, uploaded in every frame that changes them.
  void collectRuntimeImages(Scene& scene, std::span<const ScenePassDescription> passes);
  void refreshRuntimeImages(Scene& scene);
  // What shows in place of the slot's own texture; none for most slots.
  BoundTexture shownCover(const ScenePassDescription& pass, std::size_t slot);

  // The picture that the scene's light throws. Draws that read it prepare it; then it is refreshed in every frame.
  void prepareLightCookies(Scene& scene);
  bool lightCookiesPrepared() const { return cookiesPrepared_; }
  void refreshLightCookie(Scene& scene);
  const BoundTexture& lightCookie() const { return cookie_; }
  std::uint64_t lightCookieRevision() const;

  // Lets go of all that belongs to the compiled graph, but for its pictures: most graphs show those of the one before,
  // and need not upload them again. Call releaseHeld() once the next graph is compiled.
  void release();
  void releaseHeld() { held_.clear(); }

 private:
  // The texture is written in place: frames on their way still see the picture before.
  struct RuntimeImage {
    Texture texture;
    std::uint64_t revision = 0;  // as uploaded
    TextureSample sample;
    bool shown = false;  // it is more than the empty picture that stands for no cover
  };

  struct PictureFile {
    std::vector<Texture> pictures;  // none for a file that cannot be shown
    TextureSample sample;
    std::string stamp;             // of the file, as it was read
    bool severalPictures = false;  // all of a sprite sheet were wanted
    bool shown = false;            // some draw shows it
    bool madeLevels = false;       // they are for such draws alone
  };

  Sampler changed(const Sampler& like, void (*change)(TextureSample&));
  const PictureFile* reuse(Scene& scene, std::string_view name);
  const PictureFile* load(Scene& scene, std::string_view name);
  bool upload(Scene& scene, const std::string& name, RuntimeImage& shown);
  Texture transparentPixel();

  const GpuContext& gpu_;
  const SceneTargets& targets_;
  const MetalVideoTextures& videos_;

  struct KnownSampler {
    TextureSample sample;
    Levels levels;
    Sampler sampler;
  };
  std::vector<KnownSampler> samplers_;  // a scene has a handful
  StringSet shownFiles_;
  StringMap<PictureFile> files_;
  StringMap<PictureFile> held_;  // of the graph before
  StringMap<RuntimeImage> runtimeImages_;

  bool cookiesPrepared_ = false;
  bool cookieResolved_ = false;
  const SceneLight* cookieLight_ = nullptr;  // only compared
  std::string cookieName_;
  BoundTexture cookie_;
  Texture transparentPixel_, emptyDepth_;
};

}  // namespace zadaradud::metal
