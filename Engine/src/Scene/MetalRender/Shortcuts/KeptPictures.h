#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "Scene/MetalRender/Shortcuts/PassList.h"
#include "Scene/MetalRender/Shortcuts/PassSamples.h"

namespace zadaradud::metal {

// Keeps the pictures of targets from frame to frame, so that the passes which would draw the same again need not run.
// It describes the graph to the cache, chooses the targets that keep a texture to themselves, and feeds the cache with
// the samples of every frame. On the render thread.
class KeptPictures {
 public:
  static constexpr std::uint64_t kMostPinnedBytes = 192 << 20;

  KeptPictures(const CompiledGraph& graph, PassSamples& samples, render::StaticSubgraphCache& cache)
      : graph_(graph), samples_(samples), cache_(cache) {}
  ~KeptPictures() { release(); }
  KeptPictures(const KeptPictures&) = delete;
  KeptPictures& operator=(const KeptPictures&) = delete;

  // Marks the targets of the list that are cacheable, and those that it pins.
  void compile(Scene& scene, const render::CopyAliases& aliases, PassList& list);
  void release();

  // Once per frame, when all else of the outcomes is known: marks the passes that are kept.
  void planStaticSkips(Scene& scene, const std::byte* uniforms, std::span<PassOutcome> outcomes);

 private:
  std::vector<render::StaticPassDesc> describe(const Scene& scene, const render::CopyAliases& aliases,
                                               const PassList& list) const;
  void pin(PassList& list);
  void takeSamples(Scene& scene, std::span<const PassOutcome> outcomes);

  const CompiledGraph& graph_;
  PassSamples& samples_;
  render::StaticSubgraphCache& cache_;

  std::uint64_t pinnedBytes_ = 0;  // as the totals of the process know them
  std::vector<render::StaticPassSample> staticSamples_;
  std::vector<std::uint8_t> staticSkips_;
  std::vector<bool> begun_;  // by the cache's target: some pass of this frame has written it
};

}  // namespace zadaradud::metal
