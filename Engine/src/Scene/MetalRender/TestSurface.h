// A surface for the renderer's tests: a layer on a screen that remembers its picture.
#pragma once

#include <chrono>
#include <thread>

#include "Platform/Gpu/Layer.h"
#include "Scene/MetalRender/MetalRender.h"
#include "Scene/MetalRender/TestScene.h"
#include "Utils/Testing.h"

namespace zadaradud::testing {

class TestSurface {
 public:
  TestSurface(std::uint16_t width, std::uint16_t height)
      : width_(width), height_(height), layer_(gpu::makeLayer(screen_, width, height, 1)) {}

  metal::MetalRenderInitInfo info() const {
    return {.layer = layer_.get(),
            .width = width_,
            .height = height_,
            .requestedWidth = width_,
            .requestedHeight = height_};
  }

  // Waits for the first picture; one without a size if none comes.
  TestPicture picture() const {
    TestPicture picture;
    std::vector<std::byte> bytes;
    std::uint32_t width = 0, height = 0;
    const auto end = std::chrono::steady_clock::now() + Patience();
    while (bytes.empty() && std::chrono::steady_clock::now() < end) {
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
      bytes = screen_->picture(*layer_, width, height);
    }
    picture.width = std::int32_t(width);
    picture.height = std::int32_t(height);
    for (std::size_t i = 0; i < bytes.size(); i += 4) {
      for (const std::size_t channel : {2, 1, 0, 3}) picture.rgba.push_back(std::uint8_t(bytes[i + channel]));
    }
    return picture;
  }

 private:
  std::uint16_t width_, height_;
  gpu::Ref<gpu::Screen> screen_ = gpu::makeScreen({.id = 1, .refreshHz = 240});
  gpu::Ref<gpu::Layer> layer_;
};

}  // namespace zadaradud::testing
