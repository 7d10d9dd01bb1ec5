#include "Scene/MetalRender/MetalVideoTextures.h"

#include <gmock/gmock.h>

#include "Platform/Media/PixelBufferPool.h"
#include "Scene/IImageParser.h"
#include "Scene/Scene.h"
#include "Utils/RendererCounters.h"
#include "Utils/Testing.h"
#include "Video/VideoTextureSource.h"

namespace zadaradud::metal {
namespace {

using ::testing::ElementsAre;
using Rgba = std::array<std::uint8_t, 4>;

// Shows what the test puts there.
struct StillSource : video::VideoTextureSource {
  bool prime(std::string*) override { return true; }
  bool syncPlayback(const video::VideoPlaybackState&, std::string* error) override {
    if (!failure.empty()) *error = failure;
    return failure.empty();
  }
  bool refreshFrame(std::string*) override { return true; }
  video::VideoTextureFrame currentFrame() const override { return frame; }
  double durationSeconds() const override { return 1; }
  double playbackSeconds() const override { return 0; }
  std::uint64_t loopCount() const override { return 0; }
  double frameDurationSeconds() const override { return 0; }
  video::VideoSourceStats sourceStats() const override { return {.sourceId = 7, .framesQueued = frame.serial}; }

  video::VideoTextureFrame frame;
  std::string failure;
};

struct Clips : IImageParser {
  std::shared_ptr<Image> Parse(std::string_view name) override {
    return name == "lost" ? nullptr : std::make_shared<Image>(Image{.header = {.isClip = name != "still"}});
  }
  ImageHeader ParseHeader(std::string_view) override { return {}; }
};

video::VideoTextureFrame FrameOf(std::shared_ptr<::media::PixelBuffer> buffer, std::uint64_t serial) {
  video::VideoTextureFrame frame{.serial = serial};
  video::AdoptPixelBufferAsVideoFrame(std::move(buffer), frame, nullptr);
  return frame;
}

video::VideoTextureFrame Grey(int code, std::uint64_t serial) {
  auto buffer = ::media::PixelBufferPool().take(::media::k420FullRange, 16, 16);
  std::ranges::fill(buffer->planes[0].bytes, std::byte(code));
  std::ranges::fill(buffer->planes[1].bytes, std::byte{128});
  return FrameOf(std::move(buffer), serial);
}

class VideosInFrames : public ::testing::Test {
 protected:
  VideosInFrames() {
    scene_.imageSource = std::make_unique<Clips>();
    videos_.configure(device_);
    videos_.setCounters(&counters_);
    RendererCounters::s_enabled = true;
  }
  ~VideosInFrames() override { RendererCounters::s_enabled = false; }

  bool Prepare(const std::vector<std::string>& names) { return videos_.prepare(scene_, names, error_); }
  bool RunFrame() {
    const auto commands = queue_->commandBuffer();
    const bool begun = videos_.beginFrame(scene_, *commands, error_);
    commands->commit();
    return begun;
  }
  Rgba Texel(std::uint32_t x = 0, std::uint32_t y = 0) {
    Rgba texel{};
    videos_.texture("clip")->read({x, y, 0, 1, 1}, 0, texel.data(), 4, 4);
    return texel;
  }
  StillSource& source() { return *opened_.back().lock(); }

  testing::LogCapture log_;
  const gpu::Ref<gpu::Device> device_ = gpu::systemDevice();
  const gpu::Ref<gpu::Queue> queue_ = device_->makeQueue();
  Scene scene_;
  RendererCounters counters_;
  video::VideoTextureFrame first_ = Grey(50, 1);
  std::vector<std::weak_ptr<StillSource>> opened_;
  MetalVideoTextures videos_{[this](auto, auto) {
    const auto source = std::make_shared<StillSource>();
    source->frame = first_;
    opened_.push_back(source);
    return source;
  }};
  std::string error_;
};

TEST_F(VideosInFrames, APictureIsTakenOnceAndAgainWhenItsReadersChange) {
  ASSERT_TRUE(Prepare({"clip", "still", "clip"})) << error_;
  EXPECT_FALSE(videos_.owns("still"));
  videos_.setDemand({{"clip", {.planes = true, .converted = false}}});
  ASSERT_TRUE(RunFrame() && videos_.frameChanged());
  EXPECT_TRUE(videos_.path() == VideoImportPath::Planes && videos_.planes("clip") && !videos_.texture("clip"));
  ASSERT_TRUE(RunFrame() && !videos_.frameChanged());

  videos_.setDemand({{"clip", {.planes = true, .converted = true}}});
  ASSERT_TRUE(RunFrame() && videos_.frameChanged());
  EXPECT_EQ(videos_.path(), VideoImportPath::Mixed);
  EXPECT_EQ(Texel(), (Rgba{50, 50, 50, 255}));
  source().frame = Grey(90, 4);
  ASSERT_TRUE(RunFrame());
  EXPECT_EQ(Texel(), (Rgba{90, 90, 90, 255}));

  std::vector<std::uint64_t> counted;
  for (const int index : {20, 21, 22, 23, 24, 25, 28, 29, 30}) counted.push_back(counters_.Get(index));
  EXPECT_THAT(counted, ElementsAre(2, 2, 2, 4, 2, 3, 1, 7, 4));
}

TEST_F(VideosInFrames, AConversionOfAFrameThatWasDroppedIsMadeAgain) {
  ASSERT_TRUE(Prepare({"clip"}) && RunFrame());
  source().frame = Grey(90, 2);
  ASSERT_TRUE(videos_.beginFrame(scene_, *queue_->commandBuffer(), error_));
  videos_.undoFrame();
  ASSERT_TRUE(RunFrame());
  EXPECT_EQ(Texel(), (Rgba{90, 90, 90, 255}));
}

TEST_F(VideosInFrames, ABgraPictureIsShownAsItIsUnlessItStandsAtASlant) {
  const ::media::PixelPlane plane{16, 16, 64, std::vector(1024, std::byte{200})};
  first_ = FrameOf(std::make_shared<::media::PixelBuffer>(::media::PixelBuffer{::media::kBgra, 16, 16, {plane}}), 1);
  ASSERT_TRUE(Prepare({"clip"}) && RunFrame()) << error_;
  EXPECT_EQ(Texel(), (Rgba{200, 200, 200, 200}));
  EXPECT_EQ(counters_.Get(RendererCounters::videoComputeConversions), 0u);

  constexpr int kRoot = 46341;  // of a half, in 16.16
  source().frame.display =
      *video::ResolveVideoDisplayTransform({kRoot, kRoot, 0, -kRoot, kRoot, 0, 0, 0, 1 << 30}, 16, 16);
  source().frame.serial = 2;
  ASSERT_TRUE(RunFrame()) << error_;
  EXPECT_EQ(videos_.frameSize("clip"), (std::array{23u, 23u}));
  EXPECT_EQ(Texel(11, 11), (Rgba{200, 200, 200, 200}));
  EXPECT_EQ(Texel(2, 2), Rgba());
}

TEST_F(VideosInFrames, WhatIsHeldPlaysOnUnlessItBrokeOrIsNotWanted) {
  ASSERT_TRUE(Prepare({"clip", "unwanted", "broken"}));
  source().failure = "it broke";
  videos_.hold();
  log_.Take();
  ASSERT_TRUE(Prepare({"clip", "broken"}));
  videos_.closeHeld();
  std::vector<bool> alive;
  for (const auto& source : opened_) alive.push_back(!source.expired());
  EXPECT_THAT(alive, ElementsAre(true, false, false, true));
  EXPECT_THAT(log_.Take(),
              ElementsAre("0 video texture \"broken\" did not survive the rebuild, opening it again: it broke"));
  ASSERT_TRUE(RunFrame());
  EXPECT_EQ(Texel(), (Rgba{50, 50, 50, 255}));
}

TEST_F(VideosInFrames, FailuresComeWithTheirReason) {
  EXPECT_FALSE(Prepare({"lost"}));
  EXPECT_EQ(error_, "failed to parse video texture \"lost\"");
  gpu::failNext(gpu::Fail::Pipeline);
  EXPECT_FALSE(Prepare({"clip"}));
  EXPECT_THAT(error_, ::testing::StartsWith("failed to create a video conversion pipeline"));

  ASSERT_TRUE(Prepare({"clip"}));
  source().frame.pixelFormat = ::media::fourCharacterCode("2vuy");
  EXPECT_FALSE(RunFrame());
  EXPECT_EQ(error_, "video texture \"clip\" changed to the unsupported pixel format 2vuy");
  source().failure = "it broke";
  EXPECT_FALSE(RunFrame());
  EXPECT_EQ(error_, "it broke");
}

}  // namespace
}  // namespace zadaradud::metal
