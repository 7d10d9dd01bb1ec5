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
// Targets whose content outlives a frame outlive both, as long as they keep their size.
//
// Shortcuts move textures from name to name, also within a frame: keep the name, or the reference that is handed out
// here, and never a copy of the texture.
class SceneTargets {
 public:
  using Texture = gpu::Ref<gpu::Texture>;

  struct Clear {
    Texture texture;
    std::array<double, 4> colour{};
  };

  // What a pass draws into.
  struct PassAttachments {
    const Texture& target;
    const Texture& depth;      // none for most passes
    bool readsItself = false;  // one of its textures is its own target
  };

  explicit SceneTargets(const GpuContext& gpu) : gpu_(gpu) {}

  // Decides in how many samples each target is drawn, and writes it into the scene and the passes.
  void selectSampleCounts(Scene& scene, std::span<ScenePassDescription> passes);
  // Makes the textures of all targets that the passes name. A copy whose name is an alias shares its source's texture.
  bool allocate(const Scene& scene, std::span<const ScenePassDescription> passes, const render::CopyAliases& aliases,
                std::string& error);
  bool allocateDepth(std::span<const ScenePassDescription> passes, std::string& error);
  // For other aliases, and no more pools, while the scene plays. What has a texture of its own keeps it, and new ones
  // wait in pendingClears.
  bool reallocate(const Scene& scene, const render::CopyAliases& aliases, std::string& error);
  // Gives every new texture its first content: at once, or with the next frame.
  bool clearNew(const Scene& scene, std::string& error);
  void clearNewInNextFrame(const Scene& scene);
  // Binds every pass to its textures. Again whenever they are allocated or the order of the passes changes.
  void bindPasses(const Scene& scene, const CompiledGraph& graph);

  // None for a name without a texture.
  const Texture& texture(std::string_view name) const;
  const Texture& multisampled(std::string_view name) const;
  const Texture& depth(std::string_view name, std::uint32_t samples) const;
  std::uint32_t sampleCount(std::string_view name) const;  // 1 unless it is drawn with more
  // Draws into the target get one sample or sampleCount(), as their order in the frame asks for it.
  bool sampleCountMaySwitch(std::string_view name) const;

  const StringMap<Texture>& all() const { return targets_; }
  std::size_t textureCount() const;

  // Where the texture of a name that has one lies, until the next allocate().
  Texture& place(std::string_view name) { return targets_.find(name)->second; }
  // The name gives up its own texture, and from now on has one only for moments.
  void lend(const std::string& name, const Texture& texture);
  bool hasOwnTexture(std::string_view name) const { return owned_.contains(name); }

  PassAttachments attachments(std::size_t pass) const {
    return {*passes_[pass].target, passes_[pass].depth, passes_[pass].readsItself};
  }
  bool owns(const gpu::Texture* texture) const;  // it has a name here, so others may read it
  const AttachmentStores& stores() const { return stores_; }
  const Texture& output() const { return texture(outputName_); }  // the scene's picture

  // Carried out at the start of the next frame, and forgotten once that is committed.
  std::vector<Clear> pendingClears;

  // Keeps what must survive for the next allocate(); call before release().
  void holdForRebuild();
  void releaseHeld();
  void releaseHeld(const std::string& name) { held_.erase(name); }
  void release();

 private:
  struct BoundPass {
    const Texture* target = nullptr;
    Texture depth;
    bool readsItself = false;
  };

  Texture make(std::string_view name, const SceneRenderTarget& target) const;
  Texture takeHeld(std::string_view name, const SceneRenderTarget& target);
  Texture takeHeldFor(std::string_view name, const SceneRenderTarget& target);
  void bindAliases(const render::CopyAliases& aliases);
  bool allocateMultisampled(std::string& error);
  std::vector<Clear> firstContents(const Scene& scene) const;

  const GpuContext& gpu_;

  StringMap<Texture> targets_;
  StringSet owned_;  // names that have a texture of their own, not that of an alias or a pool
  StringMap<std::uint32_t> sampleCounts_;
  StringSet sampleCountSwitches_;
  StringMap<Texture> multisampled_;
  StringMap<Texture> depth_, multisampledDepth_;
  std::unordered_set<const gpu::Texture*> kept_;  // with the content of an earlier compilation
  StringMap<Texture> held_, heldMultisampled_;

  bool ready_ = false;  // everything is allocated, cleared and bound
  std::vector<BoundPass> passes_;
  AttachmentStores stores_;
  std::string outputName_;
};

}  // namespace zadaradud::metal
