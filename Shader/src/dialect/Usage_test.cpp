#include "dialect/Usage.h"

#include <gtest/gtest.h>

#include <ostream>
#include <string>

#include "dialect/Parse.h"
#include "source/Lexer.h"

namespace xlat::dialect::usage {

void PrintTo(const UseFacts& facts, std::ostream* out) {
  *out << "written " << facts.written << ", read " << facts.read << ", components " << int(facts.components);
}

namespace {

TEST(UseFacts, TellHowAStageUsesAVariable) {
  struct Row {
    std::string_view statement;
    UseFacts facts;
  };
  const Row rows[] = {
      {"v = a;", {.written = true}},
      {"(v) = a;", {.written = true}},
      {"v = v;", {.written = true, .read = true}},
      {"v += a;", {.read = true}},
      {"++v;", {.read = true}},
      {"f(v);", {.read = true}},
      {"v(1.0);", {}},
      {"x = v.xy;", {.components = 2}},
      {"x = v.rgb + v.x;", {.components = 3}},
      {"v.z = 1.0;", {.components = 3}},
      {"x = v.q;", {.components = 4}},
      {"x = v.xr;", {.components = 3}},  // no swizzle, so it may be any of the declared ones
      {"x = other.v;", {}},
      {"x = (v).x;", {.read = true}},
      {"if (a) { for (;;) x[int(v.y)] = v.x; }", {.components = 2}},
  };
  for (const Row& row : rows) {
    const std::string text =
        "varying vec3 v; struct S { float v; }; void main() { " + std::string(row.statement) + " }";
    const std::vector<lexer::Token> tokens = lexer::lex(text);
    EXPECT_EQ(use_facts(*parse::parse(tokens), "v"), row.facts) << row.statement;
  }
}

}  // namespace
}  // namespace xlat::dialect::usage
