#include "Scene/MetalRender/Surface/MetalPosterCapture.h"

#include <gmock/gmock.h>

#include "Scene/MetalRender/Passes/WholeTextures.h"
#include "Utils/Testing.h"

namespace zadaradud::metal {
namespace {

using ::testing::ElementsAre;
using Result = MetalPosterCapture::Result;

class PosterCaptureTest : public ::testing::Test {
 protected:
  PosterCaptureTest() {
    capture.configure(device, {[this] { return ++asked, true; },
                               [this](std::span<const std::byte> pixels, std::uint32_t, std::uint32_t, bool bgra) {
                                 events.push_back("red " + std::to_string(int(pixels[bgra ? 2 : 0])));
                               },
                               [this] { events.push_back("ended"); }});
  }

  Result encode(double red, std::uint32_t width = 2, std::uint32_t height = 2,
                gpu::Format format = gpu::Format::BGRA8) {
    return capture.encodeIfRequested(*commands, width, height, format,
                                     [red](gpu::CommandBuffer& into, const auto& target) {
                                       return EncodeClear(into, target, {red, 0, 0, 1});
                                     });
  }
  void run() {
    commands->commit();
    commands->wait();
    commands = queue->commandBuffer();
  }

  const gpu::Ref<gpu::Device> device = gpu::systemDevice();
  const gpu::Ref<gpu::Queue> queue = device->makeQueue();
  gpu::Ref<gpu::CommandBuffer> commands = queue->commandBuffer();
  int asked = 0;
  std::vector<std::string> events;
  MetalPosterCapture capture;
};

TEST_F(PosterCaptureTest, TakesOneAtATimeAndNoneThatWentStale) {
  EXPECT_EQ(encode(0.2), Result::Encoded);
  EXPECT_EQ(encode(0.4), Result::InFlight);
  EXPECT_EQ(asked, 1);
  capture.invalidate();
  EXPECT_THAT(events, ElementsAre("ended"));
  EXPECT_EQ(encode(1), Result::Encoded);
  run();
  capture.invalidate();
  EXPECT_THAT(events, ElementsAre("ended", "red 255", "ended"));
}

TEST_F(PosterCaptureTest, SaysWhyNoneCanBeMade) {
  testing::LogCapture log;
  const std::pair<std::function<Result()>, std::string> cases[] = {
      {[&] { return encode(1, 0, 7); }, "poster size 0x7 is empty"},
      {[&] { return encode(1, 8192, 4097); },
       "poster of 8192x4097 needs 134250496 bytes, over the 134217728 byte limit"},
      {[&] { return encode(1, 2, 2, gpu::Format::RGBA16F); },
       "poster pixel format 115 is not an 8-bit BGRA or RGBA format"},
      {[&] { return gpu::failNext(gpu::Fail::Texture), encode(1, 8192, 4096); },
       "poster texture could not be allocated"},
      {[&] { return gpu::failNext(gpu::Fail::Encoder), encode(1); },
       "the final composition could not be encoded into the poster texture"}};
  for (const auto& [attempt, text] : cases) {
    EXPECT_EQ(attempt(), Result::Failed);
    EXPECT_THAT(log.Take(), ElementsAre(::testing::EndsWith("metal poster: " + text)));
  }
  EXPECT_EQ(encode(1, 2, 2, gpu::Format::RGBA8), Result::Encoded);
  run();
  EXPECT_THAT(events, ElementsAre("red 255", "ended")) << "failures ask nobody to try again";
}

}  // namespace
}  // namespace zadaradud::metal
