#include "base/Text.h"

#include <gtest/gtest.h>

namespace xlat::text {
namespace {

TEST(Text, SanitizeMakesControlCharactersVisibleAndKeepsLines) {
  EXPECT_EQ(sanitize("a\tb\nc\rd\x7F\u0085é\u00A0"), "a b\nc?d??é\u00A0");
}

TEST(Text, QuoteShortensByCharactersNotBytes) {
  std::string umlauts;
  for (int i = 0; i < 120; ++i) umlauts += "ü";
  EXPECT_EQ(quote(umlauts), "`" + umlauts + "`");
  EXPECT_EQ(quote(umlauts + "x"), "`" + umlauts + "...`");
  EXPECT_EQ(quote("a\n\tb"), "`a  b`");
}

}  // namespace
}  // namespace xlat::text
