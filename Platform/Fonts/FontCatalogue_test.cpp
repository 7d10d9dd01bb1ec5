#include "Platform/Fonts/FontCatalogue.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace fonts {
namespace {

TEST(FontCatalogue, FindsTheRegularFaceOfAFamilyWhateverItsCase) {
  const auto font = findFamily("liberation SANS");
  ASSERT_TRUE(font);
  EXPECT_EQ(font->postScriptName, "LiberationSans");
  EXPECT_TRUE(std::filesystem::exists(font->path));
  EXPECT_EQ(findFamily("DejaVu Sans").value().postScriptName, "DejaVuSans");
  EXPECT_EQ(findFamily("Noto Color Emoji").value().postScriptName, "NotoColorEmoji");
}

TEST(FontCatalogue, RefusesSubstitutes) {
  for (const char* family : {"No Such Family", "sans-serif", "Liberation", ""})
    EXPECT_FALSE(findFamilyOrStandIn(family)) << family;
}

TEST(FontCatalogue, FamiliesOfOtherSystemsHaveStandIns) {
  for (const char* family : {"Arial", "times", "Andale Mono", "Charter", "Comic Sans MS", "Verdana", "PingFang SC",
                             "Apple Color Emoji", "Apple Symbols", "Apple SD Gothic Neo"})
    EXPECT_TRUE(findFamilyOrStandIn(family)) << family;
}

TEST(FontCatalogue, FindsAFontThatHasAllOfSomeCharacters) {
  EXPECT_EQ(findFontWith(U"\u0915\u093F").value().postScriptName, "Lohit-Devanagari");
  EXPECT_EQ(findFontWith(U"ไทย").value().postScriptName, "Loma");
  EXPECT_FALSE(findFontWith(U"ก\u0915"));
}

}  // namespace
}  // namespace fonts
