#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "Platform/Gpu/Layer.h"
#include "Scene/MetalRender/MetalRender.h"

namespace zadaradud::metal {

// Sets a layer up for a scene that ends in linear colours: with floats and extended range where that is wanted and the
// display can go beyond white, else with eight bits that encode by themselves. It follows the display's changes, and
// leaves the layer as it found it. Of two that share a layer, the later one wins.
//
// The render thread owns it. Layers are changed on the main thread alone, so everything takes effect later, and
// `displayChanged` is called there when it has.
class MetalDisplayOutput {
 public:
  using Characteristics = std::function<MetalDisplayCharacteristics(std::uint32_t displayId)>;

  // Without `characteristics` the display's screen is asked.
  MetalDisplayOutput(const gpu::Ref<gpu::Layer>& layer, Characteristics characteristics,
                     std::function<void()> displayChanged, std::uint32_t displayId);
  ~MetalDisplayOutput();
  MetalDisplayOutput(const MetalDisplayOutput&) = delete;
  MetalDisplayOutput& operator=(const MetalDisplayOutput&) = delete;

  void Request(bool extended);
  void SetDisplayId(std::uint32_t displayId);

  // As last applied. Any thread.
  float Headroom() const;
  bool Extended() const;

 private:
  struct State;  // shared with the work that waits for the main thread

  void applyOnMain();

  const std::shared_ptr<State> state_;
};

}  // namespace zadaradud::metal
