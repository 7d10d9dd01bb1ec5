#include "base/Utf8.h"

#include <gtest/gtest.h>

#include <string>

namespace xlat::utf8 {
namespace {

TEST(Utf8, StopsAtTheFirstByteThatIsNoText) {
  const std::string good = "abcdefgh\0ä€😀\xF4\x8F\xBF\xBF\xED\x9F\xBF";
  const std::string ascii(13, 'x');
  EXPECT_EQ(valid_prefix(good), good.size());
  for (const char* bad : {"\x80", "\xC0\x80", "\xC3", "\xC3x", "\xE0\x9F\xBF", "\xED\xA0\x80", "\xE2\x82",
                          "\xF0\x8F\xBF\xBF", "\xF4\x90\x80\x80", "\xF5\x80\x80\x80", "\xFF"})
    EXPECT_EQ(valid_prefix(ascii + bad + ascii), ascii.size()) << testing::PrintToString(std::string(bad));
  EXPECT_EQ(valid_prefix(ascii + "\xF0\x9F\x98"), ascii.size());
}

}  // namespace
}  // namespace xlat::utf8
