#include "backend/Depth.h"

#include <gtest/gtest.h>

#include <ctime>
#include <string>

namespace xlat::backend::depth {
namespace {

std::string repeat(std::string_view text, std::size_t times) {
  std::string result;
  for (std::size_t i = 0; i < times; ++i) result += text;
  return result;
}

TEST(Depth, WeighsWhatStaysOpen) {
  const struct {
    std::string text;
    std::uint32_t cost;
  } cases[] = {
      {"", 0},
      {"a b 1.5e-3 0x1F . // ( ( (\n /* [ [ */", 1},
      {"((1))", 6},
      {repeat("(", 44) + "1" + repeat(")", 44), 132},
      {"a + b + c; d + e;", 2},
      {"a.x + b, c", 2},
      {"f(a + b, c)", 4},
      {"{ { } } { }", 8},
      {"if (a) if (b) c;", 9},
      {"if (a) b; if (c) d;", 6},
      {"if (a) b; else if (c) d; else if (e) f;", 12},
      {"do a; while (b);", 3},
      {"do { a; } while (b); do { a; } while (b);", 7},
      {"while (a) while (b) c;", 9},
      {"- - - a", 3},
      {")))}}} (", 3},
  };
  for (const auto& [text, cost] : cases) EXPECT_EQ(stack_cost(text), cost) << text;
}

TEST(Depth, CountsStructuresWithinStructures) {
  EXPECT_EQ(struct_depth("void main() {}"), 0u);
  EXPECT_EQ(
      struct_depth("struct A { float a; }; struct B { A a; }; /* struct X { B b; }; */ struct C { B b[2]; A a; };"),
      3u);
  EXPECT_EQ(struct_depth("struct A { float a; }; struct B { float A2; }; A f() { B b; }"), 1u);
}

TEST(Depth, HostileTextsTakeOnePass) {
  const std::clock_t start = std::clock();
  stack_cost(repeat("/*", 2'000'000));
  stack_cost(repeat("else ", 1'000'000));
  stack_cost(repeat("; /**/", 500'000));
  struct_depth(repeat("struct a{)", 400'000));
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
}

}  // namespace
}  // namespace xlat::backend::depth
