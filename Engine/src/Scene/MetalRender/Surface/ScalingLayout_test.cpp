#include "Scene/MetalRender/Surface/ScalingLayout.h"

#include <gmock/gmock.h>

#include <cmath>
#include <limits>

#include "Scene/MetalRender/Surface/BackdropReduction.h"

namespace zadaradud {

void PrintTo(const PixelRect& r, std::ostream* out) { *out << r.x << "," << r.y << " " << r.width << "x" << r.height; }

namespace {

using ::testing::ElementsAre;
using Mode = ZadaradudScalingMode;

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr std::int32_t kLargest = std::numeric_limits<std::int32_t>::max();

TEST(ScalingLayout, PlacesThePicture) {
  const struct {
    const char* what;
    Mode mode;
    std::uint32_t source[2], output[2];
    double scale, factor, framing[2];
    PixelRect picture;
  } cases[] = {
      {"own size", Mode::None, {1920, 1080}, {1280, 720}, 2, 1, {.5, .5}, {-640, -360, 3840, 2160}},
      {"stretched", Mode::Stretch, {1000, 1000}, {2000, 500}, 1, 1, {.5, .5}, {0, 0, 2000, 500}},
      {"fitted", Mode::Fit, {1000, 1000}, {2000, 1000}, 1, 1, {.5, .5}, {500, 0, 1000, 1000}},
      {"fitted to the left", Mode::Fit, {1000, 1000}, {2000, 1000}, 1, 1, {-3, NAN}, {0, 0, 1000, 1000}},
      {"filled", Mode::Fill, {1000, 1000}, {2000, 1000}, 1, 1, {.5, 1}, {0, -1000, 2000, 2000}},
      {"enlarged", Mode::Fit, {100, 100}, {100, 100}, 1, 2, {.5, .5}, {-50, -50, 200, 200}},
      {"senseless numbers", Mode::Fit, {100, 100}, {100, 100}, -1, kInfinity, {.5, .5}, {0, 0, 100, 100}},
      {"nothing to show", Mode::Fit, {0, 0}, {0, 0}, 1, 1, {.5, .5}, {0, 0, 1, 1}},
      {"halves", Mode::None, {1, 1}, {2, 4}, 1, 1, {.5, .5}, {1, 2, 1, 1}},
      {"endless", Mode::None, {1, 1}, {1, 1}, 1, 1e300, {0, 1}, {0, -kLargest - 1, kLargest, kLargest}},
  };
  for (const auto& c : cases) {
    const auto layout = ComputeZadaradudScalingLayout(c.mode, c.source[0], c.source[1], c.output[0], c.output[1],
                                                      c.scale, c.factor, c.framing[0], c.framing[1]);
    EXPECT_EQ(layout.picture, c.picture) << c.what;
    EXPECT_FALSE(layout.surroundVisible) << c.what;
  }
  EXPECT_EQ(ZadaradudScalingModeFromValue(4), Mode::FitOverBackdrop);
  EXPECT_EQ(ZadaradudScalingModeFromValue(5), std::nullopt);
  EXPECT_EQ(ZadaradudScalingModeFromValue(-1), std::nullopt);
}

TEST(ScalingLayout, ShowsTheBackdropWhereTheFittedPictureEnds) {
  const auto layout = ComputeZadaradudScalingLayout(Mode::FitOverBackdrop, 1000, 1000, 2000, 1000, 1, 1, 0.5, 0.5);
  EXPECT_EQ(layout.cover, (PixelRect{0, -500, 2000, 2000}));
  EXPECT_TRUE(layout.surroundVisible);
  const SurroundBands bands = ComputeSurroundBands(layout.output, layout.picture);
  EXPECT_THAT(bands.all(), ElementsAre(PixelRect{0, 0, 500, 1000}, PixelRect{1500, 0, 500, 1000}));

  const auto onePixelFree = ComputeZadaradudScalingLayout(Mode::FitOverBackdrop, 100, 100, 101, 100, 1, 1, 0.5, 0.5);
  EXPECT_FALSE(onePixelFree.surroundVisible);
}

TEST(SurroundBands, GoAroundWhateverIsInside) {
  const PixelRect outer{0, 0, 100, 80};
  EXPECT_THAT(ComputeSurroundBands(outer, {10, 20, 30, 40}).all(),
              ElementsAre(PixelRect{0, 0, 100, 20}, PixelRect{0, 60, 100, 20}, PixelRect{0, 20, 10, 40},
                          PixelRect{40, 20, 60, 40}));
  EXPECT_THAT(ComputeSurroundBands(outer, {200, 0, 10, 10}).all(), ElementsAre(outer));
  EXPECT_EQ(ComputeSurroundBands(outer, {-kLargest, -5, kLargest, 200}).count, 1);
  EXPECT_EQ(ComputeSurroundBands(outer, {0, 0, kLargest, kLargest}).count, 0);
  EXPECT_EQ(ComputeSurroundBands({0, 0, 0, 0}, {0, 0, 0, 0}).count, 0);
}

TEST(BackdropReduction, EndsAt128PixelsInOneStepOrTwo) {
  using Step = BackdropReductionStep;
  EXPECT_THAT(PlanBackdropReduction(3840, 2160), ElementsAre(Step{480, 270, true, 2, 2}, Step{128, 72, false, 1, 1}));
  EXPECT_THAT(PlanBackdropReduction(512, 1024), ElementsAre(Step{64, 128, false, 2, 2}));
  EXPECT_THAT(PlanBackdropReduction(1, 1), ElementsAre(Step{128, 128, false, 1, 1}));
  EXPECT_THAT(PlanBackdropReduction(1000, 1), ElementsAre(Step{128, 1, false, 2, 1}));
}

}  // namespace
}  // namespace zadaradud
