#include "Scene/Text/Lines/DecodeUtf8.h"

#include <gtest/gtest.h>

#include <utility>

namespace zadaradud {
namespace {

TEST(DecodeUtf8, MarksWhatIsBrokenAndGoesOn) {
  const std::pair<std::string_view, std::u32string_view> cases[] = {
      {"aé中😀", U"aé中😀"},
      {"\xC3(", U"\uFFFD("},
      {"a\xE2\x82", U"a\uFFFD"},
      {"\xE2\x82z", U"\uFFFD\uFFFDz"},
      {"\x80\xF8\xFFz", U"\uFFFD\uFFFD\uFFFDz"},
      {"\xC1\x81", U"A"},
  };
  for (const auto& [bytes, text] : cases) EXPECT_TRUE(DecodeUtf8(bytes) == text) << bytes;
}

}  // namespace
}  // namespace zadaradud
