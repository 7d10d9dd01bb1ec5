#include "backend/Directives.h"

#include <gtest/gtest.h>

namespace xlat::backend {
namespace {

TEST(Directives, AreFoundBehindCommentsAndContinuedLines) {
  const struct {
    const char* text;
    const char* expected;
  } cases[] = {
      {"#version 450\nfloat a; # no\n", "version|450;"},
      {"  #  define  A\t B  // c\n", "define|A B;"},
      {"/* # a\n b */#/**/def\\\nine/* x\n y */A B\\\r\n C\r\n#undef A", "define|A B C;undef|A;"},
      {"/\\\n/ #define A\n/\\\n* #define B *\\\n/ #define C\n", "define|C;"},
      {"a / b\n// x \\\n#define A\n#", "|;"},
      {"/* #define A", ""},
  };
  for (const auto& [text, expected] : cases) {
    std::string found;
    for (const Directive& directive : directives_of(text)) found += directive.name + "|" + directive.argument + ";";
    EXPECT_EQ(found, expected) << text;
  }
}

}  // namespace
}  // namespace xlat::backend
