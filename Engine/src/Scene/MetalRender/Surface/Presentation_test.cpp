#include "Scene/MetalRender/Surface/Presentation.h"

#include <gmock/gmock.h>

#include "Utils/Testing.h"

namespace zadaradud::metal {
namespace {

using Pixel = std::array<std::uint8_t, 4>;
using Row = std::vector<Pixel>;

class PresentationTest : public ::testing::Test {
 protected:
  PresentationTest() {
    gpu.device = gpu::systemDevice();
    gpu.queue = gpu.device->makeQueue();
  }

  gpu::Ref<gpu::Texture> texture(std::uint32_t width, gpu::Format format) {
    return gpu.device->makeTexture({.format = format, .width = width, .usage = gpu::Read | gpu::Target});
  }
  gpu::Ref<gpu::Texture> picture(const Row& row) {
    auto made = texture(std::uint32_t(row.size()), gpu::Format::RGBA8);
    made->write({.width = std::uint32_t(row.size()), .height = 1}, 0, row.data(), row.size() * 4, 0);
    return made;
  }

  // Shows the row on a surface of that many pixels.
  Row show(const Row& row, Composition plan, std::uint32_t width, gpu::Format format = gpu::Format::RGBA8) {
    const auto target = texture(width, format);
    const auto commands = gpu.queue->commandBuffer();
    std::string error;
    EXPECT_TRUE(presentation.encodeComposition(*commands, target, picture(row), plan, error)) << error;
    commands->commit();
    Row shown(width);
    EXPECT_TRUE(target->read({.width = width, .height = 1}, 0, shown.data(), width * 4, 0));
    return shown;
  }

  GpuContext gpu;
  Presentation presentation{gpu};
};

constexpr Pixel kRed{255, 0, 0, 255}, kGreen{0, 255, 0, 255}, kBlue{0, 0, 255, 255}, kGrey{128, 128, 128, 255};

TEST_F(PresentationTest, PutsThePictureBetweenItsBorders) {
  std::string error;
  ASSERT_TRUE(presentation.build(gpu::Format::RGBA8, error)) << error;
  Composition plan{.x = 1, .width = 2, .scissorWidth = 4, .scissorHeight = 1, .border = {0, 0, 1}};
  EXPECT_EQ(show({kRed, kGreen}, plan, 4), (Row{kBlue, kRed, kGreen, kBlue}));
  plan.flipped = true;
  EXPECT_EQ(show({kRed, kGreen}, plan, 4), (Row{kBlue, kGreen, kRed, kBlue}));
  plan.scissorX = 2;
  EXPECT_EQ(show({kRed, kGreen}, plan, 4), (Row{kBlue, kBlue, kRed, kBlue}));
  plan = {.width = 2, .scissorWidth = 2, .scissorHeight = 1};
  EXPECT_EQ(show({kRed, kGreen}, plan, 2), (Row{kRed, kGreen})) << "without a border";
}

// Zoomed in until a pixel is wider than any texture.
TEST_F(PresentationTest, ShowsAPartOfAPictureThatNoGpuCouldDrawWhole) {
  std::string error;
  ASSERT_TRUE(presentation.build(gpu::Format::RGBA8, error)) << error;
  Composition plan{.x = -1.5e9, .width = 2e9, .scissorWidth = 2, .scissorHeight = 1};
  const Row row{kRed, kRed, kRed, kGreen};
  EXPECT_EQ(show(row, plan, 2)[0][0], 128) << "in the middle between two colours";
  plan.x = -1.9e9;
  EXPECT_EQ(show(row, plan, 2), (Row{kGreen, kGreen}));
  plan.flipped = true;
  EXPECT_EQ(show(row, plan, 2), (Row{kRed, kRed}));
  plan.x = -3e9;
  EXPECT_EQ(show(row, plan, 2)[0][0], 0) << "past its edge";
}

TEST_F(PresentationTest, ColoursLookTheSameOnEverySurface) {
  std::string error;
  ASSERT_TRUE(presentation.build(gpu::Format::RGBA8, error)) << error;
  Composition plan{.width = 1, .scissorWidth = 1, .scissorHeight = 1, .border = {0.5f, 0.5f, 0.5f}};
  // Half of all light is byte 188, and byte 128 about a fifth. Surfaces that take linear colours encode them again.
  const auto near = [](Pixel pixel, int value) { return std::abs(pixel[0] - value) <= 1; };
  EXPECT_TRUE(near(show({kGrey}, plan, 2, gpu::Format::RGBA8_sRGB)[0], 128));
  EXPECT_TRUE(near(show({kGrey}, plan, 2, gpu::Format::RGBA8_sRGB)[1], 128)) << "the border";
  plan.linear = true;
  EXPECT_TRUE(near(show({kGrey}, plan, 2)[0], 188));
  EXPECT_TRUE(near(show({kGrey}, plan, 2, gpu::Format::RGBA8_sRGB)[0], 188));
}

// A picture of one pixel between two bands.
const Composition kBetweenBands{.x = 1,
                                .scissorWidth = 3,
                                .scissorHeight = 1,
                                .bands = ComputeSurroundBands({0, 0, 3, 1}, {1, 0, 1, 1}),
                                .cover = {0, -1, 3, 3}};

TEST_F(PresentationTest, TheBackdropLooksTheSameOnEverySurfaceAndAtAnySize) {
  std::string error;
  ASSERT_TRUE(presentation.build(gpu::Format::RGBA8, error)) << error;
  Composition plan = kBetweenBands;
  for (const gpu::Format format : {gpu::Format::RGBA8, gpu::Format::RGBA8_sRGB}) {
    plan.linear = false;
    EXPECT_NEAR(show({kRed}, plan, 3, format)[0][0], 0.7 * 255, 2);
    plan.linear = true;
    EXPECT_NEAR(show({kRed}, plan, 3, format)[2][0], 218, 2) << "seven tenths of the light";
  }
  plan.cover = {-500'000'000, -500'000'000, 1'000'000'000, 1'000'000'000};
  EXPECT_NEAR(show({kRed}, plan, 3)[0][0], 218, 2) << "far more than a viewport can be";
}

TEST_F(PresentationTest, DoesWithoutABackdropOrAnUpscalerThatCannotBeMade) {
  testing::LogCapture log;
  constexpr Pixel kBlack{0, 0, 0, 255};
  const std::string noBackdrop = "metal render: the blurred backdrop is off: ";
  const std::string noUpscaler = "metal render: MetalFX upscaling is off for this scene: ";
  const struct {
    bool upscales;
    gpu::Fail kind;
    unsigned after;  // the test makes two textures of its own
    std::string line;
  } cases[] = {{false, gpu::Fail::Library, 0, noBackdrop + "the backdrop shaders failed to compile: "},
               {false, gpu::Fail::Pipeline, 2, noBackdrop + "the backdrop pipeline Backdrop blur failed to build: "},
               {false, gpu::Fail::Texture, 3, noBackdrop + "the backdrop images could not be allocated"},
               {true, gpu::Fail::Pipeline, 0, noUpscaler + "MetalFX could not make a spatial scaler for this image"},
               {true, gpu::Fail::Texture, 2, noUpscaler + "the upscaled image could not be allocated"}};
  for (const auto& c : cases) {
    std::string error;
    presentation.releaseAll();
    ASSERT_TRUE(presentation.build(gpu::Format::RGBA8, error)) << error;
    Composition plan = kBetweenBands;
    if (c.upscales) plan.upscaledFrom = 0.5, plan.bands = {};
    gpu::failNext(c.kind, c.after);
    EXPECT_EQ(show({kRed}, plan, 3), (Row{kBlack, kRed, kBlack})) << c.line;
    show({kRed}, plan, 3);
    EXPECT_THAT(log.Take(), ::testing::ElementsAre(::testing::HasSubstr(c.line)));
  }
}

TEST_F(PresentationTest, SaysWhatTheGpuRefused) {
  const struct {
    gpu::Fail kind;
    const char* error;
  } cases[] = {{gpu::Fail::Library, "presentation shader failed to compile: "},
               {gpu::Fail::Pipeline, "presentation pipeline failed to build: "},
               {gpu::Fail::Buffer, "presentation vertices could not be allocated"},
               {gpu::Fail::Sampler, "presentation sampler could not be created"}};
  std::string error;
  EXPECT_FALSE(presentation.ensurePipeline(gpu::Format::RGBA8, PresentTransfer::Copy, error));
  EXPECT_EQ(error, "the presentation shader is not available");
  for (const auto& c : cases) {
    gpu::failNext(c.kind);
    EXPECT_FALSE(presentation.build(gpu::Format::RGBA8, error));
    EXPECT_THAT(error, ::testing::StartsWith(c.error));
  }
  EXPECT_TRUE(presentation.build(gpu::Format::RGBA8, error)) << error;

  const auto commands = gpu.queue->commandBuffer();
  EXPECT_FALSE(presentation.encodeScaledCopy(*commands, picture({kRed}), texture(2, gpu::Format::R8), ""))
      << "a frame builds no pipeline for a copy";
}

}  // namespace
}  // namespace zadaradud::metal
