#pragma once

#include <cstddef>

#include "Platform/Gpu/Resources.h"

namespace zadaradud::metal {

// Work that a frame need not do because nobody would see the difference. The frame asks before each pass. Nothing is
// proven yet, so everything is drawn.
class FrameShortcuts {
 public:
  bool targetHoldsPicture(std::size_t) const { return false; }  // from an earlier frame
  bool drawLeavesNoTrace(std::size_t) const { return false; }
  bool clearIsUnread(std::size_t) const { return false; }
  bool copyIsUnread(std::size_t) const { return false; }
  bool copyIsElided(std::size_t) const { return false; }  // its target's name stands for the source's texture
  bool overwritesTarget(std::size_t, const gpu::Texture&) const { return false; }
};

}  // namespace zadaradud::metal
