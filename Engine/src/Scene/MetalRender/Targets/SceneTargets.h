#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

#include "Scene/MetalRender/Passes/AttachmentStores.h"
#include "Scene/MetalRender/Passes/CompiledGraph.h"
#include "Scene/RenderGraph/CopyElision.h"
#include "Scene/TextureFormat.h"
#include "Utils/StringMap.h"

namespace zadaradud {
class Scene;
struct SceneRenderTarget;
}  // namespace zadaradud

namespace zadaradud::metal {

// The best count that the device has, and that is asked for. `supported` has a bit for each count: 1, 2, 4 and 8.
std::uint32_t SelectSceneSampleCount(std::uint32_t requested, std::uint32_t supported);
std::uint32_t SupportedSampleCounts(const gpu::Device& device);

// The GPU's format for a target; Invalid for formats that cannot be drawn into.
gpu::Format TargetPixelFormat(TextureFormat format);

// The textures that a scene draws into, by the names of its render targets.
//
// The render thread allocates them with every compilation and every resize, in the order of the functions below.
// Targets whose content outlives a frame also outlive a new compilation of the same scene.
class SceneTargets {
 public:
  using Texture = gpu::Ref<gpu::Texture>;

  struct Clear {
    Texture texture;
    std::array<double, 4> colour{};
  };

  // What a pass draws into.
  struct PassAttachments {
    Texture target;
    Texture depth;             // none for most passes
    bool readsItself = false;  // one of its textures is its own target
  };

  explicit SceneTargets(const GpuContext& gpu) : gpu_(gpu) {}

  // Decides in how many samples each target is drawn, and writes it into the scene and the passes.
  void selectSampleCounts(Scene& scene, std::span<ScenePassDescription> passes);
  // Makes the textures of all targets that the passes name. A copy whose name is an alias shares its source's texture.
  bool allocate(const Scene& scene, std::span<const ScenePassDescription> passes, const render::CopyAliases& aliases,
                std::string& error);
  bool allocateDepth(std::span<const ScenePassDescription> passes, std::string& error);
  // Gives every new texture its first content: at once, or with the next frame.
  bool clearNew(const Scene& scene, std::string& error);
  void clearNewInNextFrame(const Scene& scene);
  // Binds every pass to its textures. Again whenever textures or the order of the passes change.
  void bindPasses(const Scene& scene, const CompiledGraph& graph);

  // None for a name without a texture.
  const Texture& texture(std::string_view name) const;
  const Texture& multisampled(std::string_view name) const;
  const Texture& depth(std::string_view name, std::uint32_t samples) const;
  std::uint32_t sampleCount(std::string_view name) const;  // 1 unless it is drawn with more
  // Draws into the target get one sample or sampleCount(), as their order in the frame asks for it.
  bool sampleCountMaySwitch(std::string_view name) const;

  const PassAttachments& attachments(std::size_t pass) const { return passes_[pass]; }
  bool owns(const gpu::Texture* texture) const;  // it has a name here, so others may read it
  const AttachmentStores& stores() const { return stores_; }
  const Texture& output() const { return output_; }  // the scene's picture

  // Carried out at the start of the next frame, and forgotten once that is committed.
  std::vector<Clear> pendingClears;

  // Keeps what must survive for the next allocate(); call before release().
  void holdForRebuild();
  void releaseHeld();
  void release();

 private:
  Texture make(std::string_view name, const SceneRenderTarget& target) const;
  Texture takeHeld(std::string_view name, const SceneRenderTarget& target);
  Texture takeHeldFor(std::string_view name, const SceneRenderTarget& target);
  bool allocateMultisampled(std::string& error);
  std::vector<Clear> firstContents(const Scene& scene) const;

  const GpuContext& gpu_;

  StringMap<Texture> targets_;
  StringSet owned_;  // names that have a texture of their own, not an alias's
  StringMap<std::uint32_t> sampleCounts_;
  StringSet sampleCountSwitches_;
  StringMap<Texture> multisampled_;
  StringMap<Texture> depth_, multisampledDepth_;
  std::unordered_set<const gpu::Texture*> kept_;  // with the content of an earlier compilation
  StringMap<Texture> held_, heldMultisampled_;

  bool ready_ = false;  // everything is allocated, cleared and bound
  std::vector<PassAttachments> passes_;
  AttachmentStores stores_;
  Texture output_;
};

}  // namespace zadaradud::metal
