#include "dialect/Expand.h"

#include <gmock/gmock.h>

#include <cstdio>
#include <ctime>
#include <fstream>
#include <random>

namespace xlat::dialect::expand {
namespace {

using testing::HasSubstr;

std::string joined(std::span<const lexer::Token> tokens) {
  std::string text;
  for (const lexer::Token& token : tokens) text.append(text.empty() ? "" : " ").append(token.text);
  return text;
}

std::string expanded(const std::string& text) {
  const auto result = expand(lexer::lex(text));
  return result ? joined(result->tokens) : "failed: " + result.error().message;
}

TEST(Expand, Texts) {
  const std::pair<const char*, const char*> cases[] = {
      {"#version 450\n#pragma x\nfloat a;", "#pragma x float a ;"},
      {"N\n#define N 4\na[N] N\n#define N 5\nN\n#undef N\nN", "N a [ 4 ] 4 5 N"},
      {"#define X X + 1\nX", "X + 1"},
      {"#define A B\n#define B A\nA B", "A B"},
      {"#define F(x) (x * 2)\nF(1 + 2) F F(1, 2) F (3)", "( 1 + 2 * 2 ) F F ( 1 , 2 ) ( 3 * 2 )"},
      {"#define F(a, b) b a\nF(a, (b, c)) F([1, 2])", "( b , c ) a 2 ] [ 1"},
      {"#define E()\n#define G(x) x\n#define EMPTY\nE() G() E(1) a[EMPTY] EMPTY b[ EMPTY + 1]",
       "E ( 1 ) a [ 1 ] b [ + 1 ]"},
      {"#define F (x) x\nF", "( x ) x"},
      {"#define F(x) x /* why */ + \\\n  1 // all \\\n  of it\nF(2)", "2 + 1"},
      {"#define F(float, x) float x\nF(1, 2)", "float 2"},
      {"#define F(a b) 1\n#define 1X\n#define\n#undef -\nF", "#define F(a b) 1 #define 1X #define #undef - F"},
      {"#define F(x) x\nF(1\n#define N 2\nN) N", "1 #define N 2 N N"},
      {"#define F(x) G(x)\n#define G(x) F(x) x\nF(F(1))", "F ( F ( 1 ) 1 ) F ( 1 ) 1"},
      {"#define CAST3(x) (vec3(x))\n#define M(x) CAST3(x)\nM(CAST3(1))", "( vec3 ( ( vec3 ( 1 ) ) ) )"},
      {"#define F(x) x\nF(", "F ("},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(expanded(text), expected) << text;
}

TEST(Expand, TokensOfABodyStandWhereTheMacroWasUsed) {
  const std::string text = "#define F(x) (x * 2)\ny = F(1 + z);";
  const auto result = expand(lexer::lex(text));
  ASSERT_TRUE(result);
  const auto source_of = [&](std::size_t i) {
    return text.substr(result->tokens[i].start, result->tokens[i].end - result->tokens[i].start);
  };
  EXPECT_EQ(source_of(2), "F(1 + z)");
  EXPECT_EQ(source_of(3), "1");
  EXPECT_EQ(source_of(5), "z");
  EXPECT_EQ(source_of(6), "F(1 + z)");
}

TEST(Expand, CallsNestSixtyFourDeepInArguments) {
  const auto nested = [](int depth) {
    std::string text = "x";
    while (depth-- > 0) text = "F(" + text + ")";
    return "#define F(x) x\n" + text;
  };
  EXPECT_EQ(expanded(nested(64)), "x");
  EXPECT_EQ(expanded(nested(65)), "failed: macro invocations nest too deeply");
}

TEST(Expand, HostileTextsEndSoon) {
  const auto repeated = [](int count, const std::string& text) {
    std::string result;
    while (count-- > 0) result += text;
    return result;
  };
  std::string doubling = "#define D0 x\n", chain = "#define C0 x\n", parameters = "#define P(p0";
  for (int i = 1; i < 100; ++i)
    doubling += "#define D" + std::to_string(i) + " D" + std::to_string(i - 1) + " D" + std::to_string(i - 1) + "\n";
  for (int i = 1; i < 100'000; ++i) {
    chain += "#define C" + std::to_string(i) + " C" + std::to_string(i - 1) + "\n";
    parameters += ",p" + std::to_string(i);
  }
  const struct {
    const char* name;
    std::string text;
    const char* outcome;
  } cases[] = {
      {"doubling", doubling + "D99", "macro expansion is too large"},
      {"a long parameter, used often",
       "#define F(x) " + repeated(100'000, "x ") + "\nF(" + repeated(100'000, "1 ") + ")",
       "macro expansion is too large"},
      {"a long token, used often", "#define L " + std::string(100'000, '1') + "\n" + repeated(1000, "L "),
       "macro expansion is too large"},
      {"calls without an end", "#define F(x) x\n" + repeated(300'000, "F( "), "macro expansion is too large"},
      {"nested calls with too few arguments", "#define F(a, b) a\n" + repeated(100'000, "F(") + repeated(100'000, ")"),
       "macro expansion is too large"},
      {"a long chain of names", chain + "C99999", "macro expansion is too large"},
      {"many parameters", parameters + ") " + parameters.substr(10) + "\nP(1)", "P ( 1 )"},
      {"more tokens than a stage may have", repeated(1'000'001, "x "), "macro expansion is too large"},
  };
  for (const auto& test : cases) {
    const std::clock_t start = std::clock();
    const std::string text = expanded(test.text);
    const std::clock_t used = std::clock() - start;
    EXPECT_THAT(text.substr(0, 100), HasSubstr(test.outcome)) << test.name;
    EXPECT_LT(used, 30 * CLOCKS_PER_SEC) << test.name;
  }
}

// Writes random macros that use each other, and code that uses them. Function-like names stand only before their own
// argument lists: what a name does that meets its `(` later is left open by the C preprocessor.
class RandomMacros {
 public:
  explicit RandomMacros(unsigned seed) : random_(seed) {}

  std::string write(int groups) {
    std::string text;
    while (groups-- > 0) {
      for (int object = 0; object < kObjects; ++object) {
        const std::string name = "A" + std::to_string(object);
        text += "#undef " + name + "\n";
        if (below(5)) text += "#define " + name + ' ' + tokens(below(4), 0, 2) + '\n';
      }
      for (int function = 0; function < kFunctions; ++function) {
        const std::string name = "F" + std::to_string(function);
        text += "#undef " + name + "\n";
        if (below(5)) text += "#define " + name + parameters(function) + ' ' + tokens(below(5), function, 2) + '\n';
      }
      for (int line = 0; line < 5; ++line) text += tokens(6, 0, 3) + " ;\n";
    }
    return text;
  }

 private:
  static constexpr int kObjects = 6, kFunctions = 6;

  int below(int limit) { return static_cast<int>(random_() % limit); }

  // F0 takes nothing, F1 and F2 one argument, and so on.
  static int parameter_count(int function) { return (function + 1) / 2; }

  static std::string parameters(int function) {
    std::string text;
    for (int i = 0; i < parameter_count(function); ++i) text += (i ? ", p" : "p") + std::to_string(i);
    return "(" + text + ")";
  }

  std::string tokens(int count, int function, int depth) {
    static const char* const kPlain[] = {"x", "1.5", "+", "- ", "vec2", "p0", ".xy", "*", "<<=", "(p1 , p0)"};
    std::string text;
    while (count-- > 0) {
      const int kind = below(10);
      if (kind < 2) {
        text += "A" + std::to_string(below(kObjects));
      } else if (kind < 4 && depth > 0) {
        text += call(function, depth - 1);
      } else if (kind < 6 && parameter_count(function) > 0) {
        text += "p" + std::to_string(below(parameter_count(function)));
      } else {
        text += kPlain[below(10)];
      }
      text += ' ';
    }
    return text;
  }

  std::string call(int function, int depth) {
    const int callee = below(kFunctions);
    std::string text = "F" + std::to_string(callee) + (below(2) ? "(" : " (");
    for (int i = 0; i < parameter_count(callee); ++i) text += (i ? ", " : "") + tokens(below(4), function, depth);
    return text + ")";
  }

  std::mt19937 random_;
};

TEST(Expand, GivesTheTokensOfTheCPreprocessor) {
  const std::string source = RandomMacros(1).write(400);
  const std::string path = testing::TempDir() + "macros.txt";
  std::ofstream(path) << source;
  std::string output;
  FILE* cpp = popen(("cpp -P -undef -nostdinc -w " + path).c_str(), "r");
  ASSERT_TRUE(cpp);
  for (char buffer[4096]; std::size_t size = fread(buffer, 1, sizeof buffer, cpp);) output.append(buffer, size);
  ASSERT_EQ(pclose(cpp), 0);
  std::remove(path.c_str());

  const auto ours = expand(lexer::lex(source));
  ASSERT_TRUE(ours) << ours.error().message;
  const std::vector<lexer::Token> theirs = lexer::lex(output);
  EXPECT_GT(theirs.size(), 20'000u);
  const auto same = [](const lexer::Token& a, const lexer::Token& b) { return a.text == b.text; };
  const auto [left, right] = std::ranges::mismatch(ours->tokens, theirs, same);
  if (left != ours->tokens.end() || right != theirs.end()) {
    const std::size_t at = right - theirs.begin();
    const auto near = [at](const std::vector<lexer::Token>& tokens) {
      const std::size_t from = std::min(at > 20 ? at - 20 : 0, tokens.size());
      return joined(std::span(tokens).subspan(from, std::min<std::size_t>(40, tokens.size() - from)));
    };
    ADD_FAILURE() << "at token " << at << "\nours:   " << near(ours->tokens) << "\ntheirs: " << near(theirs);
  }
}

}  // namespace
}  // namespace xlat::dialect::expand
