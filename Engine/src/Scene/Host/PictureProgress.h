#pragma once

#include <algorithm>
#include <cstdint>

namespace zadaradud {

// Whether the picture shows all that the scene has come to. A layer may show others that are drawn after it: what they
// change reaches it one frame later, and the layers that show this one another frame later. Whoever stops drawing, or
// takes a picture to keep, asks here first. On the render thread.
class PictureProgress {
 public:
  // The render graph is new: what the surface shows comes from the one before. A new scene or surface has a new
  // progress.
  void restart() { nothingDrawn_ = true; }

  // A frame is about to be drawn. `requested`: something has changed at once; `moves`: the scene changes by itself.
  // The lag is the number of frames until all layers show a change.
  void frame(bool requested, bool moves, std::uint32_t lag) {
    const auto next = [lag](std::uint32_t left, bool changed) { return changed ? lag : std::max(left, 1u) - 1; };
    afterRequest_ = next(afterRequest_, requested || nothingDrawn_);
    afterMotion_ = next(afterMotion_, moves);
    nothingDrawn_ = false;
    behind_ = afterRequest_ == 0 ? 0 : behind_ + 1;
  }

  // As far as can be: a script may change something at once in every frame.
  bool finished() const { return !nothingDrawn_ && (afterRequest_ == 0 || behind_ >= kLongest); }
  // Also what moved until now is seen everywhere.
  bool settled() const { return !nothingDrawn_ && afterRequest_ == 0 && afterMotion_ == 0; }

 private:
  static constexpr std::uint32_t kLongest = 10;  // frames

  bool nothingDrawn_ = true;
  std::uint32_t behind_ = 0;                          // frames since the picture was last finished
  std::uint32_t afterRequest_ = 0, afterMotion_ = 0;  // frames that are still needed
};

}  // namespace zadaradud
