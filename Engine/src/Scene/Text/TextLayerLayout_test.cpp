#include "Scene/Text/TextLayerLayout.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "Scene/Text/MeasureText.h"
#include "Scene/Text/TextLayerState.h"

namespace zadaradud {
namespace {

TEST(TextLayerLayout, TheOriginLiesWhereTheAlignmentSays) {
  std::vector<LineRun> lines(2);
  lines[0].inkRight = 100;
  lines[0].inkTop = 44;  // above the ascender
  lines[1].inkLeft = -4;
  const TextBlock block = MeasureBlock(lines, {.ascender = 40, .descender = 10, .lineAdvance = 60});
  const struct {
    const char *horizontal, *vertical;
    Vector2f center;
  } cases[] = {{"left", "top", {52, -58}},
               {"right", "bottom", {-52, 52}},
               {"center", "center", {0, -8}},
               {"RIGHT", "Top", {52, -8}}};
  for (const auto& c : cases) {
    TextLayerState state;
    state.text = "two\nlines";
    state.horizontalAlign = c.horizontal;
    state.verticalAlign = c.vertical;
    state.appliedPadding = {600, NAN};
    const TextLayerLayout layout = LayoutOfBlock(state, block);
    EXPECT_EQ(layout.center, c.center) << c.horizontal;
    EXPECT_EQ(layout.size, (Vector2f{104 + 1024, 124}));
  }
}

TEST(TextLayerLayout, AnEmptyTextHasASmallCardAndNoLines) {
  TextLayerState state;
  state.appliedPadding = {3, -1e30f};
  const TextLayerLayout layout = MeasureTextLayerLayout(state);
  EXPECT_EQ(layout.lineCount, 0u);
  EXPECT_EQ(layout.size, (Vector2f{8, 1}));
  EXPECT_EQ(layout.center, Vector2f{});
}

TEST(TextLayerLayout, NoSizeAsksForATargetThatNoDeviceHas) {
  EXPECT_EQ(TextCardTexelExtent({300.4f, 99.5f}), (Vector2i{300, 99}));
  EXPECT_EQ(TextCardTexelExtent({1e30f, NAN}), (Vector2i{4096, 4}));
}

TEST(TextLayerLayout, EffectsSeeWholeTexelsOrAllOfALargerCard) {
  const TextLayerRenderFrame frame = TextLayerEffectFrame({{}, {5000, 300.4f}, {10, 20}});
  EXPECT_EQ(frame.bounds.left, 10 - 2500);
  EXPECT_EQ(frame.bounds.top, 20 + 150);
  EXPECT_EQ(TextLayerEffectFrame({{}, {0.2f, INFINITY}, {}}).size, (Vector2f{4, 4096}));
}

TEST(TextLayerLayout, TheEstimateCountsCharactersNotBytes) {
  const Vector2f size = EstimateTextLayerSize("äöü\nab", 12, 5);
  EXPECT_FLOAT_EQ(size.x(), 100);
  EXPECT_FLOAT_EQ(size.y(), 130);
}

}  // namespace
}  // namespace zadaradud
