#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "Platform/Gpu/Layer.h"

namespace zadaradud::surface {

// Shows a wallpaper's preview picture on its surface when the wallpaper itself cannot be drawn. On the render thread.
// It fills the surface like the wallpaper would; the next frame that is drawn takes its place.
class StillPreview {
 public:
  // False with a text for a person in `error`; what was shown before then stays.
  bool Show(const gpu::Ref<gpu::Layer>& layer, const std::string& path, std::string& error);
  void Hide() { size_ = {}; }

  bool shown() const { return size_[0] != 0; }
  const std::array<std::uint32_t, 2>& pictureSize() const { return size_; }  // upright, at most 4096 a side

 private:
  std::array<std::uint32_t, 2> size_{};
};

}  // namespace zadaradud::surface
