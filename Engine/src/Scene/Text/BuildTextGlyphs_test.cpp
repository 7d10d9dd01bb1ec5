#include "Scene/Text/BuildTextGlyphs.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "Scene/ImageOfPixels.h"
#include "Scene/Text/Emission/AtlasSampler.h"
#include "Scene/Text/Fonts/TestFamilies.h"
#include "Scene/Text/MeasureText.h"
#include "Scene/Text/TestFonts.h"

namespace zadaradud {
namespace {

using namespace testing;

TextGlyphBuild AsFields(TextLayerState state) {
  state.distanceField = true;
  return BuildTextGlyphs(state);
}

// What a quad shows at a point of the layer.
class QuadReader {
 public:
  QuadReader(const TextGlyphQuad& quad, const TextAtlasPicture& picture)
      : q_(quad),
        atlas_(ImageOfPixels("", static_cast<int>(picture.width), static_cast<int>(picture.height),
                             picture.fourChannels ? TextureFormat::Rgba8 : TextureFormat::R8, picture.pixels->data(),
                             picture.pixels->size())) {}

  Vector4f operator()(float x, float y) const {
    if (x < q_.x0 || x > q_.x1 || y < q_.y0 || y > q_.y1) return {};
    return atlas_.sample(std::lerp(q_.s0, q_.s1, (x - q_.x0) / (q_.x1 - q_.x0)),
                         std::lerp(q_.t1, q_.t0, (y - q_.y0) / (q_.y1 - q_.y0)));
  }

 private:
  TextGlyphQuad q_;
  AtlasSampler atlas_;
};

float Median(Vector4f field) {
  std::sort(field.data, field.data + 3);
  return field.y();
}

// Of the points that either picture inks, the share that both do.
template <class A, class B>
double Overlap(const TextGlyphQuad& area, const A& a, const B& b) {
  double both = 0, either = 0;
  for (float y = area.y0 + 0.5f; y < area.y1; ++y)
    for (float x = area.x0 + 0.5f; x < area.x1; ++x) {
      both += a(x, y) && b(x, y);
      either += a(x, y) || b(x, y);
    }
  return both / either;
}

TEST(BuildTextGlyphs, ADistanceFieldHasTheShapeAndPlaceOfFreeTypesPicture) {
  // TrueType and CFF outlines run opposite ways, and the strokes of the last overlap.
  const std::pair<const char*, const char*> cases[] = {
      {"Liberation Serif", "R"}, {"Liberation Serif", "g"}, {"Comic Neue", "&"}, {"WenQuanYi Micro Hei", "왼"}};
  for (const auto& [family, letter] : cases) {
    const TextLayerState state = TextIn(FontBytes(family), letter, 40);
    const TextGlyphBuild drawn = BuildTextGlyphs(state), fields = AsFields(state);
    const QuadReader coverage(drawn.glyphs.at(0), drawn.atlas), field(fields.glyphs.at(0), fields.atlas);
    const auto inPicture = [&](float x, float y) { return coverage(x, y).x() > 0.5f; };
    const auto inField = [&](float x, float y) { return Median(field(x, y)) > 0.5f; };
    EXPECT_GT(Overlap(fields.glyphs[0], inPicture, inField), 0.85) << letter;
  }
}

TEST(BuildTextGlyphs, AFieldHasNoHolesOrSpecksWherePartsOfALetterOverlap) {
  const std::pair<const char*, const char*> cases[] = {
      {"Liberation Sans", "Å"}, {"Liberation Sans", "β"}, {"DejaVu Sans", "Ớ"}};
  for (const auto& [family, letter] : cases) {
    const TextLayerState state = TextIn(FontBytes(family), letter, 40);
    const TextGlyphBuild drawn = BuildTextGlyphs(state), fields = AsFields(state);
    const TextGlyphQuad& area = drawn.glyphs.at(0);
    const QuadReader coverage(area, drawn.atlas), field(fields.glyphs.at(0), fields.atlas);
    int wrong = 0;
    for (float y = area.y0; y < area.y1; ++y)
      for (float x = area.x0; x < area.x1; ++x) {
        int inked = 0;
        for (const float up : {-4, 0, 4})
          for (const float right : {-4, 0, 4}) inked += coverage(x + right, y + up).x() > 0.5f;
        wrong += Median(field(x, y)) > 0.5f ? inked == 0 : inked == 9;
      }
    EXPECT_EQ(wrong, 0) << letter;
  }
}

TEST(BuildTextGlyphs, ColourGlyphsLookAlikeWithAndWithoutFields) {
  for (const TextLayerState& state : {PlainText("🎈", 20), TextIn(FontOfColourLayers(), "O", 20)}) {
    const TextGlyphBuild drawn = BuildTextGlyphs(state), fields = AsFields(state);
    EXPECT_TRUE(drawn.glyphs.empty() && fields.glyphs.empty());
    const QuadReader colour(drawn.colorGlyphs.at(0), drawn.colorAtlas);
    const QuadReader field(fields.colorGlyphs.at(0), fields.atlas), tint(fields.colorGlyphs[0], fields.colorAtlas);
    const auto isRed = [](const Vector4f& c) { return c.x() > 0.7f && c.z() < 0.5f; };
    EXPECT_GT(
        Overlap(
            fields.colorGlyphs[0], [&](float x, float y) { return isRed(colour(x, y)) && colour(x, y).w() > 0.5f; },
            [&](float x, float y) { return isRed(tint(x, y)) && Median(field(x, y)) > 0.5f; }),
        0.7)
        << state.text;
  }
}

TEST(BuildTextGlyphs, LettersAreJoinedWhereTheirOverlapsWouldShow) {
  const struct {
    const char* text;
    bool outline;
    std::size_t opaque, translucent;
  } cases[] = {{"سلام", false, 2, 2}, {"Will", false, 4, 4}, {"Will", true, 4, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    TextLayerState state = TextIn(FontBytes("DejaVu Sans"), c.text, 20);
    state.style.outline = c.outline;
    const TextGlyphBuild apart = BuildTextGlyphs(state);
    state.translucent = true;
    const TextGlyphBuild joined = BuildTextGlyphs(state);
    EXPECT_EQ(apart.glyphs.size(), c.opaque);
    EXPECT_EQ(joined.glyphs.size(), c.translucent);

    const QuadReader whole(joined.glyphs[0], joined.atlas);
    const auto inside = [&](const Vector4f& read) { return (c.outline ? Median(read) : read.x()) > 0.5f; };
    std::vector<QuadReader> letters;
    for (const TextGlyphQuad& quad : apart.glyphs) letters.emplace_back(quad, apart.atlas);
    const auto inAnyLetter = [&](float x, float y) {
      return std::ranges::any_of(letters, [&](const QuadReader& letter) { return inside(letter(x, y)); });
    };
    if (c.translucent == 1) {
      EXPECT_GT(Overlap(joined.glyphs[0], inAnyLetter, [&](float x, float y) { return inside(whole(x, y)); }), 0.95);
    }
  }
}

TEST(BuildTextGlyphs, AnEmojiSharesItsOutlineWithTheLettersBesideIt) {
  TextLayerState state = PlainText("a😀b");
  state.style.outline = state.translucent = true;
  const TextGlyphBuild build = BuildTextGlyphs(state);
  EXPECT_EQ(build.rims.size(), 1u);
  EXPECT_EQ(build.glyphs.size(), 1u);
  EXPECT_EQ(build.colorGlyphs.size(), 1u);
}

// Or blurs would mix in black.
TEST(BuildTextGlyphs, AnEmojiHasItsColoursAlsoWhereItShowsNothing) {
  for (const bool fields : {false, true}) {
    TextLayerState state = TextIn(FontOfColourLayers(), "O", 20);
    state.distanceField = fields;
    const TextGlyphBuild build = BuildTextGlyphs(state);
    const TextGlyphQuad& quad = build.colorGlyphs.at(0);
    const QuadReader colour(quad, build.colorAtlas);
    for (float y = quad.y0; y <= quad.y1; ++y)
      for (float x = quad.x0; x <= quad.x1; ++x)
        ASSERT_NEAR(colour(x, y).x() + colour(x, y).z(), 1, 0.1) << x << " " << y;
  }
}

TEST(BuildTextGlyphs, TheColoursOfALargeEmojiFitATexture) {
  const TextGlyphBuild build = AsFields(TextIn(FontOfColourLayers(), "O", 256));
  EXPECT_EQ(build.colorGlyphs.size(), 1u);
  EXPECT_EQ(build.colorAtlas.width, 4096u);
}

TEST(BuildTextGlyphs, MakesAQuadForEachThingThatShows) {
  const struct {
    const char* text;
    std::size_t plain, coloured;
  } cases[] = {{"a\tb c", 3, 0},
               {"   ", 0, 0},
               {"a\xFF"
                "b\xF7\xBF\xBF\xBF\xE2\x82",
                4, 0},
               {"🏳️‍🌈", 0, 1},
               {"👩‍🚀", 0, 1},
               {"a中한😀", 3, 1},
               {"a\U0010FFF0b", 2, 0}};
  for (const auto& c : cases) {
    const TextGlyphBuild build = BuildTextGlyphs(PlainText(c.text));
    EXPECT_EQ(build.glyphs.size(), c.plain) << c.text;
    EXPECT_EQ(build.colorGlyphs.size(), c.coloured) << c.text;
  }
  EXPECT_GT(MeasureTextLayerSize(PlainText("a\tb")).x(), MeasureTextLayerSize(PlainText("ab")).x() + 5);
}

TEST(BuildTextGlyphs, ABlankBehindAnEmojiIsAsWideAsOneBehindALetter) {
  const auto width = [](const char* text) { return MeasureTextLayerSize(PlainText(text)).x(); };
  EXPECT_EQ(width("🎈 H") - width("🎈H"), width("H H") - width("HH"));
}

TEST(BuildTextGlyphs, AFontServesTextsOfSeveralSizesInTurn) {
  const auto advance = [](float pointSize) {
    const std::vector<TextGlyphQuad> quads = BuildTextGlyphs(PlainText("HH", pointSize)).glyphs;
    return quads.at(1).x0 - quads.at(0).x0;
  };
  EXPECT_EQ(advance(12), 36);  // 0.722 of an em, cut to whole pixels
  EXPECT_EQ(advance(24), 72);
  EXPECT_EQ(advance(12), 36);
}

TEST(BuildTextGlyphs, KnownGlyphsAreNotDrawnAgain) {
  TextLayerState state = TextIn(FontBytes("Comic Neue"), "clock");
  const auto first = BuildTextGlyphs(state).atlas.pixels;
  state.text = "lock";
  EXPECT_EQ(BuildTextGlyphs(state).atlas.pixels, first);
  state.text = "locks";
  EXPECT_NE(BuildTextGlyphs(state).atlas.pixels, first);
}

TEST(BuildTextGlyphs, AFullAtlasIsEmptiedForTheNextText) {
  TextLayerState state =
      TextIn(FontBytes("Liberation Sans"), "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz", 256);
  const std::size_t fitted = BuildTextGlyphs(state).glyphs.size();
  EXPECT_TRUE(fitted > 20 && fitted < 52) << fitted;
  state.text = "A@%";
  const TextGlyphBuild next = BuildTextGlyphs(state);
  EXPECT_EQ(next.glyphs.size(), 3u);
  EXPECT_LT(next.atlas.width, 4096u);
}

TEST(BuildTextGlyphs, FittedFontsTakeTheLinesOfTheFontThatTheyStandFor) {
  TextLayerState state = PlainText("a");
  state.font = "systemfont_calibri";
  const TextLayerLayout layout = MeasureTextLayerLayout(state);
  EXPECT_EQ(layout.ascender, 38);
  EXPECT_EQ(layout.descender, 13);
  EXPECT_EQ(layout.lineAdvance, 61);
}

TEST(BuildTextGlyphs, AWallpapersOwnFontAsksForNoInstalledOne) {
  const TextLayerState state = TextIn(FontBytes("Comic Neue"), "Good morning");
  const OnlyFamilies machine({});
  EXPECT_EQ(BuildTextGlyphs(state).glyphs.size(), 11u);
  EXPECT_EQ(machine.lookups, 0);
}

TEST(BuildTextGlyphs, ThePackagedEmojiFontServesWhereNoInstalledOneDoes) {
  TextLayerState state = TextIn(FontBytes("Comic Neue"), "a😀");
  state.emojiFontData = SharedFontData(FontBytes("Noto Color Emoji"));
  const OnlyFamilies machine({});
  EXPECT_EQ(BuildTextGlyphs(state).colorGlyphs.size(), 1u);
}

TEST(BuildTextGlyphs, WithoutAnyFontCharactersAreBoxes) {
  const OnlyFamilies machine({});
  const TextGlyphBuild build = BuildTextGlyphs(TextIn("no font", "a b"));
  ASSERT_EQ(build.glyphs.size(), 2u);
  const TextGlyphQuad& box = build.glyphs[1];
  EXPECT_NEAR(box.x0, 60, 1);
  EXPECT_NEAR(box.x1 - box.x0, 23, 1);
  EXPECT_NEAR(box.y1 - box.y0, 45, 1);
  EXPECT_EQ(QuadReader(box, build.atlas)(box.x0, box.y0).x(), 1);
}

TEST(BuildTextGlyphs, GlyphsOfAbsurdSizeTakeTheirRoomButAreNotDrawn) {
  const TextLayerState state = TextIn(FontOfSixteenUnits(), "HOME", 32);
  for (const TextGlyphBuild& build : {BuildTextGlyphs(state), AsFields(state)}) {
    EXPECT_TRUE(build.glyphs.empty());
    EXPECT_EQ(build.atlas.width, 512u);
    EXPECT_GT(build.layout.size.x(), 40'000);
  }
}

TEST(BuildTextGlyphs, DamagedFontsDoNoHarm) {
  const auto expectSound = [](const std::string& font) {
    const TextLayerState state = TextIn(font, "Oafi é", 6);
    for (const TextGlyphBuild& build : {BuildTextGlyphs(state), AsFields(state)}) {
      EXPECT_TRUE(linalg::AllFinite(build.layout.size));
      for (const TextGlyphQuad& q : build.glyphs) EXPECT_TRUE(q.s0 >= 0 && q.s1 <= 1 && q.t0 >= 0 && q.t1 <= 1);
    }
  };
  std::mt19937 random(22);
  for (const std::string& font : {FontOfColourLayers(), FontBytes("Comic Neue")}) {
    for (const std::size_t part : {2, 10, 1000}) expectSound(font.substr(0, font.size() / part));
    for (const auto& [tag, table] : TablesOf(font)) {
      SCOPED_TRACE(tag);
      FontTables tables = TablesOf(font);
      for (std::size_t i = 0; i <= table.size() / 50; ++i)
        tables[tag][random() % table.size()] = static_cast<char>(random());
      expectSound(FontOf(tables));
    }
  }
}

}  // namespace
}  // namespace zadaradud
