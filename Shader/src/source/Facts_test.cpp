#include "source/Facts.h"

#include <gtest/gtest.h>

namespace xlat::facts {
namespace {

TEST(Facts, EachKindOfBracketMatchesItsOwn) {
  const std::pair<const char*, const char*> cases[] = {
      {"f(a[i], {b})", "1-10 3-5 7-9"}, {"( [ ) ]", "0-2 1-3"}, {") } ( (", ""}, {"((())", "1-4 2-3"}};
  for (const auto& [text, pairs] : cases) {
    const std::vector<std::uint32_t> table = delimiter_table(lexer::lex(text));
    std::string found;
    for (std::size_t i = 0; i < table.size(); ++i)
      if (table[i] != kNoCloser)
        found += (found.empty() ? "" : " ") + std::to_string(i) + "-" + std::to_string(table[i]);
    EXPECT_EQ(found, pairs) << text;
  }
}

TEST(Facts, SegmentsEndAtTheirOwnCommas) {
  const std::vector<lexer::Token> tokens = lexer::lex("vec2(1, 2), {a, b} ), x, ");
  EXPECT_EQ(top_level_segments(tokens, 0, tokens.size()), (std::vector<Segment>{{0, 6}, {7, 13}, {14, 15}, {16, 16}}));
  EXPECT_EQ(top_level_segments(tokens, 3, 3), (std::vector<Segment>{{3, 3}}));
}

TEST(Facts, Parameters) {
  const std::pair<const char*, const char*> cases[] = {
      {"(in float a, out vec3 b[2], const highp int c)", "float a;vec3 b[];int c;"},
      {"(float[3] a, S b[COUNT], S c[2][2], S d[1 + 1])", "float a;S b[];S c;S d;"},
      {"(void)", ""},
      {"(void x)", "void x;"},
      {"(sampler2D)", "sampler2D;"},
      {"(in, , float\n#line 3\n a)", "float a;"},
  };
  for (const auto& [text, expected] : cases) {
    const std::vector<lexer::Token> tokens = lexer::lex(text);
    std::string found;
    for (const ParameterFact& fact : parameter_facts(tokens, 0, tokens.size() - 1)) {
      found += fact.type_name;
      if (fact.name) found += " " + std::string(*fact.name) + (fact.array_name ? "[]" : "");
      found += ';';
    }
    EXPECT_EQ(found, expected) << text;
  }
}

TEST(Facts, LayoutNumbersArePlain) {
  const std::pair<const char*, std::optional<std::uint32_t>> cases[] = {
      {"set = 1, binding = 7", 7},  {"binding = 7u", {}}, {"binding = 99999999999", {}},
      {"binding, binding = 3", 3u}, {"binding =", {}},    {"binding = x, binding = 4", 4u}};
  for (const auto& [text, expected] : cases) {
    const std::vector<lexer::Token> tokens = lexer::lex(text);
    EXPECT_EQ(layout_field(tokens, 0, tokens.size(), "binding"), expected) << text;
  }
}

}  // namespace
}  // namespace xlat::facts
