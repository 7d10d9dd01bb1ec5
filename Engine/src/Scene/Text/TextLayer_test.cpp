#include "Scene/Text/TextLayer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

namespace zadaradud {
namespace {

TEST(TextLayer, OnlyWhatChangesGlyphsAsksForALayout) {
  // Each step goes on from the one before.
  const struct {
    const char* what;
    std::function<void(TextLayer&)> change;
    bool laysOut;
  } steps[] = {
      {"a text", [](auto& l) { l.SetText("a"); }, true},
      {"the same", [](auto& l) { l.SetText("a"); }, false},
      {"no size", [](auto& l) { l.SetPointSize(0), l.SetPointSize(NAN), l.SetPointSize(INFINITY); }, false},
      {"a size", [](auto& l) { l.SetPointSize(20); }, true},
      {"idle padding",
       [](auto& l) {
         l.SetPadding({5, 6});
       },
       false},
      {"that applies", [](auto& l) { l.SetPaddingApplies(true); }, true},
      {"other padding",
       [](auto& l) {
         l.SetPadding({7, 8});
       },
       true},
      {"no spacing",
       [](auto& l) {
         l.SetSpacing({1, NAN});
       },
       false},
      {"no width", [](auto& l) { l.SetLimits({.maxWidth = NAN, .limitRows = true}); }, false},
      {"a limit", [](auto& l) { l.SetLimits({.limitRows = true}); }, true},
      {"a font", [](auto& l) { l.SetFont({.font = "a.ttf", .fontData = SharedFontData("a")}); }, true},
      {"read again", [](auto& l) { l.SetFont({.font = "a.ttf", .fontData = SharedFontData("a")}); }, false},
      {"an outline", [](auto& l) { l.SetStyle({.outline = true}); }, true},
      {"a shadow instead", [](auto& l) { l.SetStyle({.dropShadow = true}); }, false},
      {"a blur instead", [](auto& l) { l.SetStyle({.blur = true}); }, true},
      {"its values", [](auto& l) { l.SetStyleUniformValues({.blurSize = 2}); }, false},
      {"fields anyway", [](auto& l) { l.SetDistanceField(true); }, false},
      {"no style", [](auto& l) { l.SetStyle({}); }, true},
      {"no fields", [](auto& l) { l.SetDistanceField(false); }, true},
      {"a background",
       [](auto& l) {
         l.SetBackground(true, {1, 0, 0}, 2);
       },
       false},
  };
  TextLayer layer({}, {});
  const std::string identity = layer.state().cacheIdentity;
  for (const auto& step : steps) {
    const std::uint64_t before = layer.state().revision;
    step.change(layer);
    EXPECT_EQ(layer.state().revision, before + step.laysOut) << step.what;
  }
  EXPECT_EQ(layer.state().appliedPadding, (Vector2f{7, 8}));
  EXPECT_EQ(layer.state().cacheIdentity, identity);
}

TEST(TextLayer, AdoptsEverNewerLayoutsAndIsPendingUntilTheNewest) {
  TextLayer layer({}, {});
  for (const char* text : {"a", "b", "c"}) layer.SetText(text);
  const auto ofLines = [](std::uint32_t lines) { return TextLayerLayout{{}, {}, lines}; };
  EXPECT_TRUE(layer.ApplyPreparedLayout(3, ofLines(3)));
  EXPECT_TRUE(layer.state().layoutPending);
  for (const std::uint32_t refused : {2, 3, 5}) EXPECT_FALSE(layer.ApplyPreparedLayout(refused, ofLines(9)));
  EXPECT_EQ(layer.layout().lineCount, 3u);
  EXPECT_TRUE(layer.ApplyPreparedLayout(4, ofLines(4)));
  EXPECT_FALSE(layer.state().layoutPending);
}

}  // namespace
}  // namespace zadaradud
