#include "Scene/Text/Lines/BreakLines.h"

#include <gtest/gtest.h>

#include <string>

#include "Scene/Text/Lines/ReadingOrder.h"
#include "Scene/Text/TextLayerState.h"

namespace zadaradud {
namespace {

// Every character is 10 wide but "^", which has no width. "+" joins the one before it.
struct Typewriter {
  bool hasEllipsis = true;
  std::size_t shaped = 0;

  std::vector<GlyphRun> operator()(std::u32string_view text, bool fromRight) {
    shaped += text.size();
    const std::vector<std::uint8_t> levels = EmbeddingLevels(text, fromRight);
    std::vector<GlyphRun> glyphs;
    for (std::uint32_t i = 0; i < text.size(); ++i) {
      const float width = text[i] == U'^' ? 0 : 10;
      if (text[i] != U'…' || hasEllipsis)
        glyphs.push_back({.codePoint = text[i],
                          .advance = width,
                          .level = levels[i],
                          .inkRight = IsBlank(text[i]) ? 0 : width,
                          .cluster = text[i] == U'+' ? glyphs.back().cluster : i});
    }
    return glyphs;
  }
};

// Lines end with "|", wrapped ones with "/". Hebrew letters appear as capitals.
std::string Written(const std::vector<LineRun>& lines) {
  std::string text;
  for (const LineRun& line : lines) {
    for (const GlyphRun& glyph : line.glyphs)
      text += glyph.codePoint == U'…'
                  ? "…"
                  : std::string(
                        1, static_cast<char>(glyph.codePoint < U'א' ? glyph.codePoint : glyph.codePoint - U'א' + 'A'));
    text += line.wrapped ? "/" : "|";
  }
  return text;
}

TextLimits Limits(float width, std::int32_t rows = 0, bool ellipsis = false) {
  return {width, rows, width != 0, rows != 0, ellipsis};
}

TEST(BreakLines, WrapsAndCuts) {
  const struct {
    const char* text;
    TextLimits limits;
    const char* lines;
  } cases[] = {
      {"", {}, "|"},
      {"a\r\nb\n", {}, "a|b|"},
      {"a\n\n", {}, "a||"},
      {"one two three", Limits(70), "one two/three|"},
      {"one two three", Limits(69), "one/two/three|"},
      {"abcdefg", Limits(30), "abc/def/g|"},
      {"ab", Limits(1), "a/b|"},
      {"abc     ", Limits(30), "abc     |"},
      {"ab \t cd", Limits(30), "ab \t/cd|"},
      {"one two", Limits(-5), "one two|"},
      {"a\nb\nc", Limits(0, 2), "a|b|"},
      {"a\nb\nc", Limits(0, -1), "a|b|c|"},
      {"a\nb\n", Limits(0, 2, true), "a|b|"},
      {"a\nb  \nc", Limits(0, 2, true), "a|b…|"},
      {"one two three", Limits(50, 2), "one/two t|"},
      {"one two three", Limits(50, 2, true), "one/two…|"},
      {"abcdefg", Limits(50, 1, true), "abcd…|"},
      {"ab…\nc", Limits(50, 1, true), "ab…|"},
      {"abc", Limits(5, 1, true), "|"},
      {"a\n\nb", Limits(50, 2, true), "a|…|"},
      {"abc+d", Limits(30), "ab/c+d|"},
      {"ab+++c", Limits(20), "a/b+++/c|"},
      {"abc+d", Limits(40, 1, true), "ab…|"},
      {"ab+c\nd", Limits(40, 1, true), "ab+…|"},
  };
  for (const auto& c : cases) EXPECT_EQ(Written(BreakLines(c.text, c.limits, Typewriter())), c.lines) << c.text;
  EXPECT_EQ(Written(BreakLines("abcdefg", Limits(50, 1, true), Typewriter{false})), "ab...|");
}

TEST(BreakLines, BreaksHebrewAsItIsReadAndDrawsItFromTheRight) {
  const struct {
    const char* text;
    TextLimits limits;
    const char* lines;
  } cases[] = {
      {"אבג 12:34 x", {}, "x 12:34 CBA|"},
      {"x אב גד 12 y", {}, "x 12 DC BA y|"},
      {"אב  \nx", {}, "BA  |x|"},
      {"אבג דהו זח", Limits(70), "FED CBA/HG|"},
      {"אב x y 5", Limits(50, 2, true), "x BA/y 5|"},
      {"אב xyz גדה", Limits(60, 2, true), "xyz BA/EDC|"},
      {"אב xyz גד", Limits(30, 2, true), "BA/…xy|"},
      {"אב+ג x", {}, "x CB+A|"},
  };
  for (const auto& c : cases) EXPECT_EQ(Written(BreakLines(c.text, c.limits, Typewriter())), c.lines) << c.text;
}

TEST(BreakLines, JustifiesWrappedLinesOnly) {
  TextLimits limits = Limits(80);
  limits.blockAlign = true;
  const std::vector<LineRun> lines = BreakLines("a b c longish d e", limits, Typewriter());
  ASSERT_EQ(Written(lines), "a b c/longish/d e|");
  EXPECT_EQ(lines[0].glyphs[1].advance, 25);
  EXPECT_EQ(lines[0].width(), 80);
  EXPECT_EQ(lines[1].width(), 70);
  EXPECT_EQ(lines[2].width(), 30);
}

TEST(BreakLines, TheEllipsisIsNotTriedAfterEachOfManyBlanksOrMarks) {
  for (const char filler : {' ', '^'}) {
    const std::string text = "abcde" + std::string(20'000, filler) + "fg";
    Typewriter typewriter;
    EXPECT_EQ(Written(BreakLines(text, Limits(50, 1, true), std::ref(typewriter))), "abcd…|");
    EXPECT_LT(typewriter.shaped, 10 * text.size());
  }
}

}  // namespace
}  // namespace zadaradud
