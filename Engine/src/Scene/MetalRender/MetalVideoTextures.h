#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "Scene/MetalRender/GpuContext.h"

namespace zadaradud {
class RendererCounters;
class Scene;
}  // namespace zadaradud

namespace zadaradud::metal {

// The videos that layers of a scene show, as textures. No video is opened yet, so every answer is that there is none.
class MetalVideoTextures {
 public:
  bool owns(std::string_view) const { return false; }
  gpu::Ref<gpu::Texture> texture(std::string_view) const { return nullptr; }
  std::optional<std::array<std::uint32_t, 2>> frameSize(std::string_view) const { return {}; }
  bool empty() const { return true; }
  std::uint64_t importSerial(std::string_view) const { return 0; }  // another one with each of its pictures
  bool frameChanged() const { return false; }                       // the last beginFrame took a new picture
  bool advancesOnItsOwn() const { return false; }

  void setPaused(bool) {}
  void setRate(float) {}

  // Takes the pictures that are due into the frame.
  bool beginFrame(Scene&, gpu::CommandBuffer&, std::string&) { return true; }
};

}  // namespace zadaradud::metal
