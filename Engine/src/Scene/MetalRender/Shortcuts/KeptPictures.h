#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "Scene/MetalRender/FrameWork.h"
#include "Scene/MetalRender/Shortcuts/PassList.h"
#include "Scene/MetalRender/Shortcuts/PassSamples.h"
#include "Scene/RenderGraph/DemandReasons.h"

namespace zadaradud::metal {

// The one place that knows whether a frame can differ from the one that is shown, and which of its passes have to run
// for that. It describes the graph to the cache, chooses the targets that keep a texture to themselves, and feeds the
// cache with the samples of every frame. On the render thread.
class KeptPictures {
 public:
  static constexpr std::uint64_t kMostPinnedBytes = 192 << 20;

  KeptPictures(const RendererSwitches& switches, const CompiledGraph& graph, const SceneTextures& textures,
               const MetalVideoTextures& videos)
      : switches_(switches), graph_(graph), samples_(switches, graph, textures, videos) {}
  ~KeptPictures() { release(); }
  KeptPictures(const KeptPictures&) = delete;
  KeptPictures& operator=(const KeptPictures&) = delete;

  // Marks the targets of the list that are cacheable, and those that it pins. Without `keeps`, only what nobody sees is
  // ever left out.
  void compile(const Scene& scene, const render::CopyAliases& aliases, PassList& list, bool keeps);
  void release();
  void followOrder() { cache_.SetExecutionOrder(graph_.order); }
  void invalidate() { cache_.InvalidateAll(); }

  // Once per frame, when all else of the outcomes is known: marks the passes that do nothing. The uniforms are those of
  // the whole frame. False when the frame is the one that is there.
  bool planStaticSkips(const std::byte* uniforms, std::span<PassOutcome> outcomes, FrameWork& work);

  // As bits of shader_input: what the picture of the last frame depends on that may change by itself. Without any, the
  // next frame is the same unless somebody changes something.
  std::uint32_t demandReasons() const { return demandReasons_; }

 private:
  std::vector<render::StaticPassDesc> describe(const render::CopyAliases& aliases, const PassList& list) const;
  void pin(PassList& list);
  void takeSamples(std::span<const PassOutcome> outcomes);

  const RendererSwitches& switches_;
  const CompiledGraph& graph_;
  PassSamples samples_;
  render::StaticSubgraphCache cache_;

  bool keeps_ = false;
  std::uint64_t pinnedBytes_ = 0;      // as the totals of the process know them
  std::vector<std::uint32_t> inputs_;  // by pass: why it changes by itself
  std::uint32_t demandReasons_ = shader_input::kUnknown;

  std::vector<render::StaticPassSample> staticSamples_;
  std::vector<std::uint8_t> staticSkips_;
  std::size_t mover_ = 0;  // the pass that was seen to change last; while it does, the frame differs
  render::StaticPassSample moverSample_;
  std::uint32_t movedFrames_ = 0;
};

}  // namespace zadaradud::metal
