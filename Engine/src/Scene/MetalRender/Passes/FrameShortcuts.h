#pragma once

#include <cstddef>

#include "Platform/Gpu/Resources.h"

namespace zadaradud::metal {

struct CompiledGraph;

// Work that a frame need not do because nobody would see the difference. Nothing is proven yet, so everything is done.
// The proofs are there, but nobody asks for them: UnreadWork.h, Draws/QuadCoverage.h, Draws/BlendState.h, and
// StaticSubgraphCache.h and CopyElision.h of the render graph.
class FrameShortcuts {
 public:
  // Once per frame, when its uniforms are known and before anything is drawn.
  void plan(const CompiledGraph&, const gpu::Buffer&) {}

  // By pass.
  bool targetHoldsPicture(std::size_t) const { return false; }  // from an earlier frame
  bool drawLeavesNoTrace(std::size_t) const { return false; }
  bool clearIsUnread(std::size_t) const { return false; }
  bool copyIsUnread(std::size_t) const { return false; }
  bool copyIsElided(std::size_t) const { return false; }  // its target's name stands for the source's texture
  bool overwritesTarget(std::size_t, const gpu::Texture&) const { return false; }
};

}  // namespace zadaradud::metal
