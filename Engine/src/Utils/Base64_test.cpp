#include "Utils/Base64.h"

#include <gtest/gtest.h>

#include <string>

namespace zadaradud::utils {
namespace {

TEST(Base64, GivesThePublishedTextsAndTheBytesBack) {
  const struct {
    std::string bytes, text;
  } cases[] = {
      {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {std::string("\0\xFF\xFE\x3F", 4), "AP/+Pw=="}};
  for (const auto& [bytes, text] : cases) {
    const auto raw = std::as_bytes(std::span(bytes));
    EXPECT_EQ(toBase64(raw), text);
    EXPECT_EQ(fromBase64(text), std::vector(raw.begin(), raw.end())) << text;
  }
  for (const char* text : {"Zg=", "Zg", "Zm9v ", " Zm9v\n\n\n", "Zm9\xFF", "Zm-v"})
    EXPECT_FALSE(fromBase64(text)) << text;
}

}  // namespace
}  // namespace zadaradud::utils
