#include "dialect/Parse.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

#include "dialect/Print.h"

namespace xlat::dialect::parse {
namespace {

using namespace ast;
using ::testing::HasSubstr;
using ::testing::StartsWith;

Module module_of(const std::string& source) {
  auto parsed = parse(lexer::lex(source));
  EXPECT_TRUE(parsed) << (parsed ? "" : parsed.error().message) << "\n" << source.substr(0, 500);
  return parsed ? *std::move(parsed) : Module{};
}

// Each item as "Kind: text", one a line.
std::string items_of(const std::string& source) {
  constexpr const char* kKinds[] = {"Directive", "Annotation", "Precision", "Struct",
                                    "Var",       "Block",      "Function",  "Raw"};
  std::string result;
  for (const Item& item : module_of(source).items) {
    result += kKinds[item.kind.index()];
    result += ": ";
    print::write_item(result, item);
  }
  return result;
}

// The body of `void main() {` text `}`, printed.
std::string body_of(const std::string& text) {
  const Module module = module_of("void main() {" + text + "}");
  auto* main = module.items.front().as<Function>();
  std::string result;
  if (main) {
    for (const Stmt& stmt : *main->body) print::write_stmt(result, stmt, 0);
  }
  return main ? result : "not a function";
}

// The expression with parentheses around everything that has operators; nothing when it was not read as one.
std::string grouped(const std::string& text) {
  Module module = module_of("void main() {" + text + ";}");
  auto* stmt = module.items.front().as<Function>()->body->front().as<Stmt::Expr>();
  if (!stmt) return "";
  rewrite_expr(stmt->expr, [](Expr& expr) {
    const bool is_operator = expr.as<ExprKind::Binary>() || expr.as<ExprKind::Assign>() ||
                             expr.as<ExprKind::Ternary>() || expr.as<ExprKind::Unary>() || expr.as<ExprKind::Postfix>();
    if (is_operator) expr = Expr::paren(std::move(expr));
  });
  std::string result;
  print::write_expr(result, stmt->expr, 0);
  return result;
}

TEST(Parse, GroupsExpressionsByPrecedence) {
  const std::pair<const char*, const char*> cases[] = {
      {"a - b - c * d", "((a - b) - (c * d))"},
      {"a || b && c", "(a || (b && c))"},
      {"a | b ^ c & d", "(a | (b ^ (c & d)))"},
      {"a << 1 + 2 < b", "((a << (1 + 2)) < b)"},
      {"a == b != c", "((a == b) != c)"},
      {"a = b += c", "(a = (b += c))"},
      {"a ? b : c = d", "(a ? b : (c = d))"},
      {"x = 1, y = 2", "(x = 1), (y = 2)"},
      {"-x.y++", "(-(x.y++))"},
      {"- -x", "(-(-x))"},
      {"(float)i * 2", "(((float)(i)) * 2)"},
      {"(float3)(a, b)", "((vec3)((a, b)))"},
      {"t.Sample(s, uv).xyz[0]", "t.Sample(s, uv).xyz[0]"},
      {"x = float2[2](a, b)[1]", "(x = vec2[2](a, b)[1])"},
      {"x = {1, 2, {3, 4},}", "(x = {1, 2, {3, 4}})"},
      {"f(\"abc\", true)", "f(\"abc\", true)"},
      {"f(a,)", ""},
      {"(mat3)m", ""},
      {"x = vec2", ""},
  };
  for (auto [text, expected] : cases) EXPECT_EQ(grouped(text), expected) << text;
}

TEST(Parse, ReadsItems) {
  const std::pair<const char*, const char*> cases[] = {
      {"", ""},
      {";;;", ""},
      {"precision highp float;", "Precision: precision highp float;\n"},
      {"layout(set = 0, binding=1) uniform sampler2D t;", "Var: layout(set = 0, binding = 1) uniform sampler2D t;\n"},
      {"varying vec2 v_TexCoord.xy, b;", "Var: varying vec2 v_TexCoord, b;\n"},
      {"float a[N + 1], b[] = {1}, c[3   4];", "Var: float a[N + 1], b[] = {1}, c[3 4];\n"},
      {"void main(void);", "Function: void main();\n"},
      {"vec4 f(in DECLARE_SAMPLER2D_PARAMETER(tex), inout float x[2]);",
       "Function: vec4 f(in sampler2D tex, inout float x[2]);\n"},
      {"uniform Block { float a; vec2 b; } blk, other;", "Block: uniform Block {\n  float a;\n  vec2 b;\n} blk;\n"},
      {"struct S { float a; // {\"x\":1}\n }", "Struct: struct S {\n  float a;\n};\n"},
      {"sample float x;", "Var: sample float x;\n"},
      {"float sample;", "Var: float sample;\n"},
      {"#extension x : enable\n// {\"a\":1}\nfloat a;",
       "Directive: #extension x : enable\nAnnotation: // {\"a\":1}\nVar: float a;\n"},
      // Forms of other languages pass through.
      {"cbuffer C { float a; };", "Raw: cbuffer C { float a ; }\n"},
      {"static const float k = 1.0; float f.xy;", "Raw: static const float k = 1.0 ;\nRaw: float f . xy ;\n"},
      {"float4 f(float2 uv : TEXCOORD0) { return 1; } float a;",
       "Raw: float4 f ( float2 uv : TEXCOORD0 ) { return 1 ; }\nVar: float a;\n"},
  };
  for (auto [text, expected] : cases) EXPECT_EQ(items_of(text), expected) << text;
}

TEST(Parse, ReadsStatementsAndKeepsTheRestAsText) {
  const std::pair<const char*, const char*> cases[] = {
      {"{ ;; }", "{\n  ;\n  ;\n}\n"},
      {"if (a) // [COMBO]\n x = 1; else if (b) { y = 2; } else z;",
       "if (a)\n  x = 1;\nelse if (b) {\n  y = 2;\n} else\n  z;\n"},
      {"for (int i = 0; i < 4; i++) s += i; for (;;) { break; }",
       "for (int i = 0; i < 4; i++)\n  s += i;\nfor (;;) {\n  break;\n}\n"},
      {"do x++; while (x < 3); do { continue; } while (a);",
       "do\n  x++;\nwhile (x < 3);\ndo {\n  continue;\n} while (a);\n"},
      {"switch (a) { case 3: x = 1; break; default: discard; }",
       "switch (a) {\n  case 3:\n  x = 1;\n  break;\n  default:\n  discard;\n}\n"},
      {"default = 2; return; return a + b;", "default = 2;\nreturn;\nreturn a + b;\n"},
      {"const highp float k = 1; S s; float[3] a; a[0] = 1;",
       "const highp float k = 1;\nS s;\nfloat[3] a;\na[0] = 1;\n"},
      {"{\n#pragma x\n}", "{\n#pragma x\n}\n"},
      {"precision mediump float; float a b; x = 1;", "precision mediump float ;\nfloat a b ;\nx = 1;\n"},
  };
  for (auto [text, expected] : cases) EXPECT_EQ(body_of(text), expected) << text;
}

TEST(Parse, RawTextIsNotSwallowedByItsOwnComments) {
  EXPECT_EQ(items_of("uniform B { float a; // {\"x\":1}\nfloat b; };"),
            "Raw: uniform B { float a ; // {\"x\":1}\nfloat b ; }\n");
  EXPECT_EQ(items_of("static x\n#pragma y\n+ z;"), "Raw: static x\n#pragma y\n+ z ;\n");
}

TEST(Parse, RefusesUnbalancedBracketsAndStrangeSuffixes) {
  const std::string suffix =
      "a declared name may only be followed by a member-access suffix of component letters, such as `.xy`";
  const struct {
    std::string source, message, place;
  } cases[] = {
      {"a ( b ] c )", "unbalanced delimiters: `(` is not closed before `]`", "("},
      {"x }", "unbalanced delimiters: `}` closes nothing", "}"},
      {"{ ( [", "unbalanced delimiters: `[` is never closed", "["},
      {"float a; varying vec2 v.xk; float b;", suffix, "varying vec2 v.xk;"},
      {"uniform float g_Value.5", suffix, "uniform float g_Value.5"},
  };
  for (const auto& [source, message, place] : cases) {
    auto parsed = parse(lexer::lex(source));
    ASSERT_FALSE(parsed) << source;
    EXPECT_EQ(parsed.error().message, message);
    EXPECT_EQ(source.substr(parsed.error().start, parsed.error().end - parsed.error().start), place);
  }
}

TEST(Parse, KeepsTypeWordsAsWrittenForMessages) {
  const Module module = module_of("float3 a; vec3 b;");
  EXPECT_EQ(module.items[0].as<VarDecl>()->ty.word(), "float3");
  EXPECT_EQ(module.items[1].as<VarDecl>()->ty.word(), "vec3");
}

std::string repeated(int count, std::string_view text) {
  std::string result;
  for (int i = 0; i < count; ++i) result += text;
  return result;
}

// Each of these would take hours, or all of the stack, if a part of it were read again at every level.
TEST(Parse, HostileTextsBecomeRawTextInLinearTime) {
  const std::string blocks = repeated(5000, "{ x = 1 }");
  EXPECT_THAT(items_of("void f() {" + blocks + "} float a;"), StartsWith("Raw: void f ( ) { { x = 1 }"));
  EXPECT_THAT(items_of("void f() {" + blocks + "} float a;"), HasSubstr("}\nVar: float a;\n"));

  const std::pair<std::string, std::string> nests[] = {
      {"float2[", "]"},
      {"vec2[", "]"},
      {"float2[1](", ")"},
      {"(", ")"},
      {"f(", ")"},
      {"a[", "]"},
      {"(float)(", ")"},
      {"{", ",}"},
      {"-", ""},
      {"a = ", ""},
      {"a ? b : ", ""},
      {"float2[a b][a](", ")"},
      {"a[float2[1][1] ", " b]"},
  };
  for (const auto& [open, close] : nests) {
    const std::string source = "void f() { x = " + repeated(100'000, open) + "1" + repeated(100'000, close) + "; }";
    EXPECT_THAT(items_of(source), StartsWith("Function: void f() {\n  x = ")) << open;
  }

  EXPECT_THAT(items_of("float a" + repeated(300'000, "[1]") + ";"), StartsWith("Raw: float a [ 1 ]"));
  EXPECT_THAT(items_of("void f() {" + repeated(100'000, "{") + repeated(100'000, "}") + "}"), StartsWith("Function"));
  EXPECT_THAT(items_of("void f() {" + repeated(100'000, "if (a) { x; } else ") + ";}"), StartsWith("Function"));
}

TEST(Parse, TreesHaveABoundedHeight) {
  const std::string sum = "x = a" + repeated(255, " + a");
  EXPECT_EQ(body_of(sum + ";"), sum + ";\n");
  EXPECT_EQ(body_of(sum + "+a;"), "x = a" + repeated(256, " + a") + " ;\n");
}

}  // namespace
}  // namespace xlat::dialect::parse
