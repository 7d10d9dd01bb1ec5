#pragma once
#include <gtest/gtest.h>

#include "Platform/Gpu/TestShaders.h"

namespace gpu {

using Pixel = std::array<uint8_t, 4>;

inline constexpr Pixel kBlack{0, 0, 0, 0}, kRed{255, 0, 0, 255}, kGreen{0, 255, 0, 255};

// A device, a queue, and pictures to draw into.
class DrawingTest : public testing::Test {
 protected:
  void SetUp() override {
    device = systemDevice();
    ASSERT_TRUE(device);
    queue = device->makeQueue();
    ASSERT_TRUE(queue);
  }

  Ref<Texture> target(uint32_t width, uint32_t height, Format format = Format::RGBA8, uint32_t samples = 1) {
    return device->makeTexture({.type = samples > 1 ? TexType::D2MS : TexType::D2,
                                .format = format,
                                .width = width,
                                .height = height,
                                .samples = samples,
                                .usage = Read | Target,
                                .storage = Storage::Private});
  }

  std::vector<Pixel> pixels(const Ref<Texture>& texture) {
    const auto& desc = texture->desc();
    std::vector<Pixel> read(size_t(desc.width) * desc.height);
    EXPECT_TRUE(texture->read({.width = desc.width, .height = desc.height}, 0, read.data(), desc.width * 4, 0));
    return read;
  }

  // One triangle over the whole pass, committed. `bind` sets what the fragment function reads.
  template <class Bind>
  void drawFullScreen(const char* fragment, const RenderPassDesc& pass, Bind bind, RenderPipelineDesc desc = {}) {
    const Format color = pass.color.texture ? pass.color.texture->desc().format : Format::Invalid;
    const auto buffer = queue->commandBuffer();
    const auto encoder = buffer->render(pass);
    ASSERT_TRUE(encoder);
    encoder->setPipeline(testPipeline(*device, "fullScreen", fragment, color, desc));
    bind(*encoder);
    encoder->draw(Prim::Triangles, 0, 3);
    encoder->end();
    buffer->commit();
  }

  Ref<Device> device;
  Ref<Queue> queue;
};

}  // namespace gpu
