#include "Scene/Parse/wpscene/WPTextObject.h"

#include <gtest/gtest.h>

#include <utility>

#include "Fs/VFS.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;

WPTextObject Read(const json& object) {
  WPTextObject text;
  EXPECT_TRUE(text.FromJson(object, fs::VFS()));
  return text;
}

TEST(WPTextObject, PairsAreNumbersOrTexts) {
  const std::pair<json, std::array<float, 2>> cases[] = {
      {10, {10, 10}},  {"3 4", {3, 4}}, {"3", {3, 0}}, {"x", {32, 32}}, {{{"value", "1.5 2"}}, {1.5, 2}},
      {true, {32, 32}}};
  for (const auto& [written, padding] : cases) EXPECT_EQ(Read({{"padding", written}}).padding, padding) << written;
}

TEST(WPTextObject, WhatIsOfTheWrongKindIsPassedOver) {
  EXPECT_EQ(Read({{"pointsize", {{"value", 48}}}}).pointSize, 48);
  EXPECT_EQ(Read({{"pointsize", "48"}}).pointSize, 32);
  EXPECT_EQ(Read({{"maxrows", -2}}).maxRows, 1u);
  EXPECT_EQ(Read({{"maxrows", 1e12}}).maxRows, 4294967295u);
  EXPECT_EQ(Read(json::object()).horizontalAlign, "center");
  EXPECT_EQ(Read(json::object()).font, "systemfont_arial");
  EXPECT_EQ(Read({{"horizontalalign", {{"value", "right"}}}}).horizontalAlign, "left");
  EXPECT_EQ(Read({{"horizontalalign", {{"value", "right"}, {"user", "side"}}}}).horizontalAlign, "right");
  EXPECT_EQ(SettingText({{"value", 3}, {"text", "hi"}}), "hi");
  EXPECT_EQ(SettingText({{"value", "a"}, {"text", "b"}}), "a");
  EXPECT_FALSE(WPTextObject().FromJson("text", fs::VFS()));
}

}  // namespace
}  // namespace zadaradud::wpscene
