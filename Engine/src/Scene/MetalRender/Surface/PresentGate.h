#pragma once

#include <cstdint>
#include <optional>

#include "Scene/MetalRender/Surface/Composition.h"

namespace zadaradud::render {

// All that decides what a surface shows, apart from the pixels of the scene's picture. Objects stand in it with their
// id(), since addresses come back.
struct PresentationKey {
  std::uint64_t layer = 0;
  std::uint32_t width = 0, height = 0;
  gpu::Format format{};
  std::uint64_t picture = 0;
  SceneRasterWindow window;
  metal::Composition composition;
  bool operator==(const PresentationKey&) const = default;
};

// Remembers what is on the screen, so that a frame which drew nothing and would show the same is not shown at all.
class UnchangedPresentGate {
 public:
  bool Matches(const PresentationKey& key) const { return shown_ == key; }
  void Remember(const PresentationKey& key) { shown_ = key; }
  void Invalidate() { shown_.reset(); }

 private:
  std::optional<PresentationKey> shown_;
};

}  // namespace zadaradud::render
