#include "base/Json.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <string>

namespace xlat::json {
namespace {

std::string nested(std::size_t arrays) { return std::string(arrays, '[') + std::string(arrays, ']'); }

TEST(Json, BrokenDocumentsNameTheFaultAndItsByte) {
  const struct {
    std::string text;
    const char* message;
    std::uint64_t offset;
  } cases[] = {
      {"", "unexpected end of document", 0},
      {"  ", "unexpected end of document", 2},
      {"[1,]", "unexpected character", 3},
      {"[1 2]", "expected `,` or `]`", 3},
      {"[1", "expected `,` or `]`", 2},
      {"[+1]", "unexpected character", 1},
      {"{\"a\":1,}", "expected a string key", 7},
      {"{", "expected a string key", 1},
      {"{\"a\" 1}", "expected `:` after the key", 5},
      {"{\"a\":1;}", "expected `,` or `}`", 6},
      {"{\"a\":", "unexpected end of document", 5},
      {"01", "unexpected trailing characters after the document", 1},
      {"1 \n x", "unexpected trailing characters after the document", 4},
      {"-", "a number needs digits", 1},
      {"1.", "a fraction needs digits", 2},
      {"1.e3", "a fraction needs digits", 2},
      {"1e+", "an exponent needs digits", 3},
      {"tru", "invalid literal", 0},
      {"[nullx]", "expected `,` or `]`", 5},
      {"\"ab", "unterminated string", 3},
      {"\"a\\", "unterminated escape", 3},
      {"\"\\x\"", "invalid escape", 3},
      {"\"a\tb\"", "control character in string", 2},
      {"\"\\u12G4\"", "a \\u escape needs four hex digits", 3},
      {"\"\\u-123\"", "a \\u escape needs four hex digits", 3},
      {"\"\\u12", "a \\u escape needs four hex digits", 3},
      {"\"\\uD83D\"", "a high surrogate needs a low surrogate", 7},
      {"\"\\uD83D\\u0041\"", "invalid low surrogate", 13},
      {"\"\\uDE00\"", "unpaired low surrogate", 7},
      {nested(129), "nesting is too deep", 128},
  };
  for (const auto& broken : cases) {
    const auto result = parse(broken.text);
    ASSERT_FALSE(result.ok()) << broken.text;
    EXPECT_EQ(result.error(), (JsonError{broken.message, broken.offset})) << broken.text;
  }
  EXPECT_EQ(parse("[1,]").error().text(), "unexpected character at byte 3");
  EXPECT_TRUE(parse(nested(128)).ok());
}

TEST(Json, ReadsMembersInOrderWithDuplicatesAndRawNumbers) {
  const auto result =
      parse(" {\"b\" : [ null , true,false ], \"a\":-0.5e+3, \"b\":\"\\uD83D\\uDE00\\u00e4\\/\\b\\u0000ü\"} ");
  ASSERT_TRUE(result.ok());
  const Value expected{Object{{"b", {Array{{Null{}}, {true}, {false}}}},
                              {"a", {Number{"-0.5e+3"}}},
                              {"b", {std::string("\xF0\x9F\x98\x80\xC3\xA4/\b\0ü", 11)}}}};
  EXPECT_EQ(*result, expected);
}

TEST(Json, NumbersConvertOnlyWhereTheyFit) {
  EXPECT_EQ(Number{"18446744073709551615"}.as_u64(), 18446744073709551615u);
  for (const char* text : {"18446744073709551616", "-0", "1.0", "1e2"}) EXPECT_EQ(Number{text}.as_u64(), std::nullopt);
  EXPECT_EQ(Number{"-0.5e+3"}.as_f64(), -500.0);
  EXPECT_EQ(Number{"1e-400"}.as_f64(), 0.0);
  EXPECT_EQ(Number{"0.0000001e99999999999999999999"}.as_f64(), std::nullopt);
  EXPECT_EQ(Number{"-1e400"}.as_f64(), std::nullopt);
  EXPECT_EQ(Number{"0e999999"}.as_f64(), 0.0);
  EXPECT_EQ(Number{"1" + std::string(400, '0')}.as_f64(), std::nullopt);
}

TEST(Json, WritesStringsWithTheirEscapes) {
  EXPECT_EQ(string("a\t\n\r\"\\/\b\x7F"
                   "ü"),
            "\"a\\t\\n\\r\\\"\\\\/\\u0008\\u007fü\"");
  EXPECT_EQ(object({{"a", array(std::vector{1, 2}, [](int i) { return std::to_string(i); })}, {"b", null()}}),
            "{\"a\":[1,2],\"b\":null}");
}

TEST(Json, FloatsAreTheShortestPlainDecimals) {
  const struct {
    float value;
    std::string text;
  } cases[] = {
      {1.0f, "1"},         {0.5f, "0.5"},
      {-0.0f, "-0"},       {1e-7f, "0.0000001"},
      {-12.25f, "-12.25"}, {16777216.0f, "16777216"},
      {0.1f, "0.1"},       {std::numeric_limits<float>::max(), "34028235" + std::string(31, '0')},
  };
  for (const auto& [value, text] : cases) EXPECT_EQ(f32_token(value), text);
  EXPECT_EQ(f32_token(INFINITY), std::nullopt);
  EXPECT_EQ(f32_token(NAN), std::nullopt);
}

}  // namespace
}  // namespace xlat::json
