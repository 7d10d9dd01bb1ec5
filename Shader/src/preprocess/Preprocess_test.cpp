#include "preprocess/Preprocess.h"

#include <gmock/gmock.h>

#include <ctime>
#include <fstream>
#include <random>
#include <sstream>

#include "source/TestIncludes.h"

namespace xlat::preprocess {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

Result<StageOutput, PreprocessError> run(std::string_view source, TestIncludes includes = {}, Options options = {},
                                         std::vector<request::Combo> combos = {}) {
  auto output = preprocess_stage_with(request::StageKind::Fragment, source, combos, includes, options);
  if (output && output->unjudged) return *std::move(output->unjudged);
  return output;
}

std::string text_of(std::string_view source, TestIncludes includes = {}, Options options = {}) {
  const auto result = run(source, std::move(includes), options);
  return result ? result->text : "failed: " + result.error().text();
}

TEST(Preprocess, CombosComeFirstAndCountAsMacros) {
  const auto result = run("#if lighting == 1 && LIGHTING\nlit\n#endif\n#define LATE 1", {}, {},
                          {{"lighting", "1"}, {"Mode", "a\nb"}, {"NONE", " "}});
  ASSERT_TRUE(result);
  EXPECT_EQ(result->text, "#define LIGHTING 1\n#define MODE a b\n#define NONE  \nlit\n#define LATE 1\n");
  EXPECT_THAT(result->facts.list(),
              ElementsAre(MacroFact{"LIGHTING", "1"}, MacroFact{"MODE", "a b"}, MacroFact{"NONE", {}}));
}

TEST(Preprocess, FactsEndAtTheFirstOtherLine) {
  const auto result = run("#define A 1\n#define B 2\n#define F(x) x\n#undef B\n#define A 3 // x\n\n#define C 4\n");
  ASSERT_TRUE(result);
  EXPECT_THAT(result->facts.list(), ElementsAre(MacroFact{"F", {}}, MacroFact{"A", "3"}));
}

TEST(Preprocess, Lines) {
  const std::pair<const char*, const char*> cases[] = {
      {"", ""},
      {"a\r\nb\r", "a\nb\r\n"},
      {"#  define  X  1  // one\n#if X == 1\ny\n#endif", "#define  X  1  // one\ny\n"},
      {"#version 450\n  #pragma once \n#error no\n#", "#version 450\n#pragma once\n#error no\n#\n"},
      {"#if 0\na\n#elif 1\nb\n#elif ((\nc\n#else\nd\n#endif // done\n#endif\ne", "b\ne\n"},
      {"#ifndef X\n#define X\n#endif\n#ifdef X\nx\n#endif\n#undef X\n#ifdef X\ny\n#endif", "#define X\nx\n#undef X\n"},
      {"#if 0\n#ifdef 1 2\n#if (\n#endif\n#endif\n#define\n#include nothing\n#endif", ""},
      {"#define F(a, (b, c)) 0\n#if F\nx\n#endif", "#define F(a, (b, c)) 0\n"},
      {"one \\  \ntwo", "one \ntwo\n"},
      // Nothing in a comment is a directive, and one that never closes is no comment.
      {"a /* b */ /* //\n#define X 1\n#include \"gone.h\"\n#if 0 */ c\n#ifdef X\nx\n#endif\n// /*\n#define "
       "Y\n/*\n#undef Y",
       "a /* b */ /* //\n#define X 1\n#include \"gone.h\"\n#if 0 */ c\n// /*\n#define Y\n/*\n#undef Y\n"},
      {"\uFEFF#if 1\n\uFEFF\n#endif", "\uFEFF\n"},
      {"#define M \\\n  1\n#if M == 1\nx\n#endif", "#define M \\\n  1\nx\n"},
      // The blanks behind the backslash would end the macro for the lexer.
      {"#define M(a) \\  \n  a + \\\t\n  1\nx", "#define M(a) \\\n  a + \\\n  1\nx\n"},
      {"#require LightingV1\n#require other\nx", "x\n"},
      {"#define LIGHTING 1\n#require LightingV1 // lights",
       "#define LIGHTING 1\nvec3 PerformLighting_V1(vec3 worldPos, vec3 color, vec3 normal, vec3 viewVector, vec3 "
       "specularTint, vec3 baseReflectance, float roughness, float metallic)\n{\n\tvec3 light = vec3(0.0, 0.0, "
       "0.0);\n\treturn light;\n}\n"},
  };
  for (const auto& [source, expected] : cases) EXPECT_EQ(text_of(source), expected) << source;
}

TEST(Preprocess, KeepsInactiveBranchesOnRequest) {
  const std::string source =
      "#if 0\na \\\n  #include \"no.h\"\n#undef X\n#define Y 1\n#require LightingV1\n#pragma  p\n#else // "
      "other\nb\n#endif\n";
  EXPECT_EQ(text_of(source, {}, {.keep_inactive = true}),
            "#if 0\na \\\n  #include \"no.h\"\n#undef X\n#pragma  p\n#else // other\nb\n#endif\n");
}

TEST(Preprocess, OnlyTheRetryForOldShadersDefinesGlsl) {
  const std::string source = "#ifdef GLSL\nglsl\n#endif\n#if HLSL && HLSL_SM40\nhlsl\n#endif";
  EXPECT_EQ(text_of(source), "hlsl\n");
  EXPECT_EQ(text_of(source, {}, {.define_glsl = true}), "glsl\nhlsl\n");
}

TEST(Preprocess, IncludesTakeThePlaceOfTheirLine) {
  const TestIncludes includes{{"dir/a.h", "#ifndef A\n#define A\n#include <b.h>\na\n#endif"}, {"b.h", "b"}};
  EXPECT_EQ(text_of("#include \"dir\\a.h\" // twice\n#include \"dir/a.h\"\n#include <b.h>\nc", includes),
            "#define A\nb\na\nb\nc\n");
}

TEST(Preprocess, SaysWhatIsWrongAndWhere) {
  const TestIncludes includes{{"a.h", "\n#include \"./a.h\""}, {"open.h", "#if 1\n"}, {"else.h", "#else"}};
  const std::pair<const char*, const char*> cases[] = {
      {"a\n#if 1\n#if 0\n#endif\nb", "stage Fragment line 2: unterminated conditional directive"},
      {"#ifdef A B", "stage Fragment line 1: conditional expects a single macro name"},
      {"#undef 1", "stage Fragment line 1: #undef expects a single macro name"},
      {"#define F(a", "stage Fragment line 1: #define expects a macro name"},
      {"#define 1X", "stage Fragment line 1: #define expects a macro name"},
      {"#define X-1", "stage Fragment line 1: #define expects a macro name"},
      {"#elif 1", "stage Fragment line 1: unmatched #elif directive"},
      {"#if 1\n#else\n#elif 1", "stage Fragment line 3: #elif after #else directive"},
      {"#else", "stage Fragment line 1: unmatched #else directive"},
      {"#if 1\n#else\n#else", "stage Fragment line 3: duplicate #else directive"},
      {"#if 1\n#else x", "stage Fragment line 2: #else does not accept trailing tokens"},
      {"#define M \\\n 1\n#endif x", "stage Fragment line 3: #endif does not accept trailing tokens"},
      {"#include a.h", "stage Fragment line 1: #include expects a quoted include path"},
      {"#include \"..\\a.h\"", "stage Fragment line 1: #include path is invalid"},
      {"#include \"a.h\"", "include a.h line 2: include cycle detected: a.h -> ./a.h"},
      {"#include \"none.h\"", "shader include not found: none.h"},
      {"#include \"open.h\"\n#endif", "include open.h line 1: unterminated conditional directive"},
      {"#if 1\n#include \"else.h\"", "include else.h line 1: unmatched #else directive"},
      {"#if 1 +\n#endif", "stage Fragment line 1: #if expression is unsupported: the character `+` is not allowed"},
  };
  for (const auto& [source, message] : cases)
    EXPECT_EQ(text_of(source, includes), std::string("failed: ") + message) << source;
}

TEST(Preprocess, AFailureShowsTheLineOfItsFile) {
  const auto result = run("#include \"a.h\"", {{"a.h", "x\n#elif 1\n"}});
  ASSERT_FALSE(result);
  EXPECT_EQ(result.error().into_shader_error("blur").text(),
            "error: unmatched #elif directive\n  --> include a.h:2:1\n  |\n1 | x\n2 | #elif 1\n  | ^^^^^^^\n3 | \n"
            "   = stage: fragment, pass: Preprocess, shader: blur\n");
}

// The text begins with a line for the combo, and the header's lines stand between those of the stage.
TEST(Preprocess, AFaultInTheTextIsShownWhereItsAuthorWroteIt) {
  const std::string source = "#include \"a.h\"\nvoid main() {\n#if MODE\n  b(\n#endif\n";
  const TestIncludes includes{{"a.h", "x;\n#if MODE\ny[;\n#endif\n"}};
  const std::vector<request::Combo> combos{{"MODE", "1"}};
  const std::string text = run(source, includes, {}, combos)->text;
  const auto shown = [&](std::string_view broken) {
    const Fault fault{text.find(broken), "odd"};
    return run(source, includes, {.fault = fault}, combos).error().into_shader_error("blur").text();
  };
  EXPECT_THAT(shown("[;"), HasSubstr("error: odd\n  --> include a.h:3:2\n"));
  EXPECT_THAT(shown("{"), HasSubstr("error: odd\n  --> blur.frag:2:13\n"));
  EXPECT_THAT(shown("(\n"), HasSubstr("error: odd\n  --> blur.frag:4:4\n"));
}

TEST(Preprocess, RunTimeConditionsAreFalseWithAWarning) {
  std::string source = "#if 0\n#elif g_Time.x > 0\nno\n#endif\n";
  for (int i = 0; i < 19; ++i) source += "#if a[0]\nno\n#endif\n";
  const auto result = run(source);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->text, "");
  ASSERT_EQ(result->diagnostics.size(), 17u);
  EXPECT_EQ(
      result->diagnostics[0].message,
      "#elif condition tests run-time values (`.` cannot appear in a preprocessor expression); it is treated as false");
  EXPECT_EQ(result->diagnostics[0].span, (diagnostic::Span{6, 24}));
  EXPECT_EQ(result->diagnostics[16].message, "4 more conditions that test run-time values are treated as false");
}

TEST(Preprocess, IncludesNestSixtyFourDeep) {
  TestIncludes includes;
  for (int i = 1; i <= 65; ++i)
    includes.files["i" + std::to_string(i)] = i == 65 ? "deep" : "#include \"i" + std::to_string(i + 1) + "\"";
  EXPECT_EQ(text_of("#include \"i2\"", includes), "deep\n");
  EXPECT_EQ(
      text_of("#include \"i1\"", includes),
      "failed: include i64 line 1: include nesting is too deep (limit 64): i1 -> i2 -> i3 -> ... -> i63 -> i64 -> i65");
}

// Each text tries to make the translator work for minutes, or to fill the memory.
TEST(Preprocess, HostileTextsEndSoon) {
  const auto repeated = [](int count, const std::string& text) {
    std::string result;
    result.reserve(count * text.size());
    while (count-- > 0) result += text;
    return result;
  };
  std::string defines;
  for (int i = 0; i < 200'000; ++i) defines += "#define M" + std::to_string(i) + "\n";
  const struct {
    const char* name;
    std::string source;
    TestIncludes includes;
    const char* outcome;
  } cases[] = {
      {"includes that double", "#include \"a0\"",
       [] {
         TestIncludes includes;
         for (int i = 0; i < 40; ++i) {
           const std::string next = "#include \"a" + std::to_string(i + 1) + "\"\n";
           includes.files["a" + std::to_string(i)] = next + next;
         }
         includes.files["a40"] = "x";
         return includes;
       }(),
       "too many include expansions (limit 20000)"},
      {"output without end",
       repeated(1000, "#include \"a\"\n"),
       {{"a", repeated(10'000, "x;\n")}},
       "the expanded shader source is too large (limit 8388608 bytes)"},
      {"input that writes nothing",
       repeated(19'000, "#include \"a\"\n"),
       {{"a", "#if 0\n" + repeated(400'000, "#define A 1\n") + "#endif"}},
       "the expanded shader source is too large (limit 268435456 bytes)"},
      {"a long value asked for again and again",
       "#define X " + std::string(4'000'000, '0') + "\n" + repeated(300'000, "#if X\n#endif\n"),
       {},
       "the expanded shader source is too large (limit 268435456 bytes)"},
      {"a directive of many blank lines", "#define X \\\n" + repeated(2'000'000, "\n") + "#else", {}, ""},
      {"a directive of many continued lines", "#define X \\\n" + repeated(1'000'000, " \\\n") + "#else", {}, ""},
      {"many macros before the first line", defines + "#else", {}, "unmatched #else directive"},
  };
  for (const auto& test : cases) {
    const std::clock_t start = std::clock();
    const std::string text = text_of(test.source, test.includes);
    const std::clock_t used = std::clock() - start;
    EXPECT_THAT(text.substr(0, 300), HasSubstr(test.outcome)) << test.name;
    EXPECT_LT(used, 30 * CLOCKS_PER_SEC) << test.name;
  }
}

// Writes random conditionals over macros with integer values, with definitions that change between them.
class RandomConditionals {
 public:
  explicit RandomConditionals(unsigned seed) : random_(seed) {}

  std::string write(int count) {
    for (int i = 0; i < count; ++i) lines(3);
    return std::move(text_);
  }

 private:
  int below(int limit) { return static_cast<int>(random_() % limit); }
  std::string macro() { return "M" + std::to_string(below(8)); }
  void line(const std::string& text) { text_ += text + '\n'; }

  std::string expression(int depth) {
    static const char* const kOperators[] = {" == ", " != ", " < ", " <= ", " > ", " >= ", " && ", " || "};
    switch (depth == 0 ? below(2) : below(6)) {
      case 0:
        return macro();
      case 1:
        return std::to_string(below(4));
      case 2:
        return "!" + expression(0);
      case 3:
        return "(" + expression(depth - 1) + ")";
      default:
        return "(" + expression(depth - 1) + kOperators[below(8)] + expression(depth - 1) + ")";
    }
  }

  std::string condition() {
    std::string text = expression(2) + (below(2) ? " && " : " || ") + expression(1);
    return below(2) ? text + " || " + expression(1) + " // why" : text;
  }

  void lines(int depth) {
    for (int count = below(3); count >= 0; --count) {
      switch (depth == 0 ? below(4) : below(8)) {
        case 0:
          line("#define " + macro() + ' ' + std::to_string(below(4)));
          break;
        case 1:
          line("#undef " + macro());
          break;
        case 2:
        case 3:
          line("line" + std::to_string(++line_));
          break;
        default:
          conditional(depth - 1);
      }
    }
  }

  void conditional(int depth) {
    const int kind = below(4);
    line(kind == 0 ? "#ifdef " + macro() : kind == 1 ? " # ifndef " + macro() : "#if " + condition());
    lines(depth);
    while (below(2)) {
      line("#elif " + condition());
      lines(depth);
    }
    if (below(2)) {
      line("#else");
      lines(depth);
    }
    line("#endif");
  }

  std::mt19937 random_;
  std::string text_;
  int line_ = 0;
};

TEST(Preprocess, KeepsTheSameLinesAsTheCPreprocessor) {
  const std::string source = RandomConditionals(1).write(3000);
  const std::string path = testing::TempDir() + "conditionals.txt";
  std::ofstream(path) << source;
  std::string expected;
  FILE* cpp = popen(("cpp -P -undef -nostdinc -w " + path).c_str(), "r");
  ASSERT_TRUE(cpp);
  for (char buffer[4096]; std::size_t size = fread(buffer, 1, sizeof buffer, cpp);) expected.append(buffer, size);
  ASSERT_EQ(pclose(cpp), 0);
  std::remove(path.c_str());

  std::string kept;
  std::istringstream lines(text_of(source));
  for (std::string line; std::getline(lines, line);)
    if (!line.starts_with('#')) kept += line + '\n';
  EXPECT_GT(std::ranges::count(kept, '\n'), 1000);
  EXPECT_EQ(kept, expected);
}

}  // namespace
}  // namespace xlat::preprocess
