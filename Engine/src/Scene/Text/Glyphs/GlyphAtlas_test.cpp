#include "Scene/Text/Glyphs/GlyphAtlas.h"

#include <gtest/gtest.h>

#include <cmath>
#include <utility>

#include "Scene/Text/Glyphs/AtlasCache.h"
#include "Scene/Text/Glyphs/DistanceField.h"

namespace zadaradud {
namespace {

using Place = std::pair<std::uint32_t, std::uint32_t>;

Place Add(GlyphAtlas& atlas, std::uint32_t width, std::uint32_t height, std::uint8_t ink = 255) {
  GlyphCell cell{.width = width, .height = height};
  EXPECT_TRUE(atlas.Place(cell));
  atlas.Insert(std::to_string(height), cell, std::vector<std::uint8_t>(atlas.channels() * width * height, ink));
  return {cell.x, cell.y};
}

TEST(GlyphAtlas, PacksInShelvesAndGrowsAroundWhatItHas) {
  GlyphAtlas atlas(false);
  EXPECT_EQ(Add(atlas, 10, 20), Place(1, 1));
  EXPECT_EQ(Add(atlas, 10, 15), Place(12, 1));
  EXPECT_EQ(Add(atlas, 10, 30, 7), Place(1, 22));
  EXPECT_EQ(Add(atlas, 600, 600), Place(1, 53));
  const TextAtlasPicture picture = atlas.HandOutPicture();
  ASSERT_EQ(picture.width, 1024u);
  EXPECT_EQ((*picture.pixels)[51 * 1024 + 10], 7);
  EXPECT_EQ((*picture.pixels)[51 * 1024 + 11], 0);
  GlyphCell tooTall{.width = 1, .height = 4097};
  EXPECT_FALSE(atlas.Place(tooTall));
}

TEST(GlyphAtlas, APictureThatWasHandedOutNeverChanges) {
  GlyphAtlas atlas(true);
  Add(atlas, 1, 2);
  const auto first = atlas.HandOutPicture().pixels;
  const std::vector<std::uint8_t> asItWas = *first;
  EXPECT_EQ(atlas.HandOutPicture().pixels, first);
  Add(atlas, 1, 1);
  EXPECT_TRUE(*first == asItWas);
  EXPECT_EQ((*atlas.HandOutPicture().pixels)[4 * (512 + 3)], 255);
}

TEST(AtlasCache, DropsTheAtlasThatWasUsedLongestAgo) {
  AtlasCache cache;
  for (const char* name : {"a", "b"}) Add(cache.For(name, false), 1, 1);
  cache.For("a", false);
  for (std::size_t i = 1; i < AtlasCache::kMostAtlases; ++i) cache.For(std::to_string(i), false);
  EXPECT_TRUE(cache.For("a", false).Find("1"));
  EXPECT_FALSE(cache.For("b", false).Find("1"));
}

TEST(DistanceField, OfADiscIsTheDistanceFromItsRim) {
  constexpr int kWidth = 48, kHeight = 40;
  const auto inside = [](int i) { return 9 - std::hypot(i % kWidth - 21.0, i / kWidth - 18.0); };
  std::vector<std::uint8_t> coverage;
  for (int i = 0; i < kWidth * kHeight; ++i)
    coverage.push_back(static_cast<std::uint8_t>(255 * std::clamp(inside(i) + 0.5, 0.0, 1.0)));
  const std::vector<std::uint8_t> field = DistanceFieldOfCoverage(coverage, kWidth, kHeight);
  for (int i = 0; i < kWidth * kHeight; ++i)
    ASSERT_NEAR((field[4 * i + 1] - 128) * 24.0 / 256, std::max(inside(i), -12.0), 0.75) << i;
}

}  // namespace
}  // namespace zadaradud
