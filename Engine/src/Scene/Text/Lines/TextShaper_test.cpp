#include "Scene/Text/Lines/TextShaper.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "Scene/Text/Fonts/FaceChain.h"
#include "Scene/Text/TestFonts.h"

namespace zadaradud {
namespace {

using namespace testing;

std::vector<GlyphRun> Shape(std::u32string_view text, FaceChain& chain, float spacing = 0) {
  return TextShaper(chain, spacing).ShapeText(text, false);
}

TEST(TextShaper, AClusterIsDrawnInOneFontThatHasAllOfIt) {
  const struct {
    std::u32string_view text;
    const char* font;
  } cases[] = {{U"a", "LiberationSans"},
               {U"e\u0301", "LiberationSans"},
               {U"1", "LiberationSans"},
               {U"1️⃣", "NotoColorEmoji"},
               {U"©", "LiberationSans"},
               {U"©️", "NotoColorEmoji"},
               {U"❤️", "NotoColorEmoji"},
               {U"❤︎", "Symbola"},
               {U"👨‍👩‍👧", "NotoColorEmoji"},
               {U"\u1112\u1161\u11AB", "WenQuanYiMicroHei"},
               {U"कि", "Lohit-Devanagari"},
               {U"ที่", "Loma"}};
  for (const auto& c : cases) {
    const std::lock_guard lock(g_freetype_mutex);
    FaceChain chain(PlainText(""));
    std::set<std::string_view> fonts, wanted{c.font};
    for (const GlyphRun& glyph : Shape(c.text, chain)) {
      EXPECT_NE(glyph.glyphIndex, 0u) << c.font;
      EXPECT_EQ(glyph.cluster, 0u) << c.font;
      fonts.insert(chain[glyph.faceIndex].face->PostScriptName());
    }
    EXPECT_EQ(fonts, wanted);
  }
}

TEST(TextShaper, EachScriptIsShapedByItsOwnRulesWhateverStandsBefore) {
  const std::lock_guard lock(g_freetype_mutex);
  FaceChain chain(TextIn(FontBytes("Lohit Devanagari"), ""));
  const std::vector<GlyphRun> alone = Shape(U"कि नमस्ते", chain), mixed = Shape(U"Om कि नमस्ते", chain);
  ASSERT_EQ(mixed.size(), alone.size() + 3);
  EXPECT_TRUE(std::equal(alone.begin(), alone.end(), mixed.begin() + 3,
                         [](const GlyphRun& a, const GlyphRun& b) { return a.glyphIndex == b.glyphIndex; }));
}

TEST(TextShaper, AFamilyOfEmojiIsOneAmongAnyLetters) {
  const std::lock_guard lock(g_freetype_mutex);
  FaceChain chain(PlainText(""));
  for (const std::u32string_view text : {U"a👨‍👩‍👧", U"ខ👨‍👩‍👧", U"က👨‍👩‍👧"})
    EXPECT_EQ(Shape(text, chain).size(), 2u);
}

TEST(TextShaper, SpacingStandsBetweenClusters) {
  const std::lock_guard lock(g_freetype_mutex);
  FaceChain chain(PlainText(""));
  for (const std::u32string_view text : {U"q\u0303\u0331a", U"ที่นี่", U"👍🏽x", U"a\u200Bb"}) {
    const std::vector<GlyphRun> plain = Shape(text, chain), spaced = Shape(text, chain, 10);
    ASSERT_EQ(plain.size(), spaced.size());
    float widening = 0;
    for (std::size_t i = 0; i < plain.size(); ++i) {
      widening += spaced[i].advance - plain[i].advance;
      if (i + 1 < plain.size() && plain[i + 1].cluster == plain[i].cluster) {
        EXPECT_EQ(spaced[i].advance, plain[i].advance);
      }
    }
    EXPECT_EQ(widening, 20);
  }
}

}  // namespace
}  // namespace zadaradud
