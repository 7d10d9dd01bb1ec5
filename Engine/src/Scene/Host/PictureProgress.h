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

  // A frame is about to be drawn. `requested`: something has changed at once. The lag is the number of frames until all
  // layers show a change.
  void frame(bool requested, std::uint32_t lag) {
    afterRequest_ = requested || nothingDrawn_ ? lag : std::max(afterRequest_, 1u) - 1;
    nothingDrawn_ = false;
    behind_ = afterRequest_ == 0 ? 0 : behind_ + 1;
  }

  // As far as can be: a script may change something at once in every frame.
  bool finished() const { return !nothingDrawn_ && (afterRequest_ == 0 || behind_ >= kLongest); }

 private:
  static constexpr std::uint32_t kLongest = 10;  // frames

  bool nothingDrawn_ = true;
  std::uint32_t behind_ = 0;        // frames since the picture was last finished
  std::uint32_t afterRequest_ = 0;  // frames that are still needed
};

}  // namespace zadaradud
