#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

#include "backend/ShaderLanguage.h"
#include "dialect/Print.h"
#include "dialect/Stage.h"
#include "dialect/convert/Converter.h"

namespace xlat::dialect::convert {
namespace {

using ::testing::IsEmpty;

// What the rows below work on.
constexpr std::string_view kVariables =
    "bool b; int i; uint u; float f;"
    "bool3 b3; int3 i3; uint3 u3; float2 f2; float3 f3; float4 f4;"
    "mat3 m3; mat4 m4; mat2x3 m23;";

struct Typed {
  std::string text;
  std::string type;                   // "?" when the converter doesn't know it
  std::vector<std::string> errors;    // of the converter
  std::vector<std::string> refusals;  // of the shader-language library, for a variable of that type with this value
};

// Converts one expression in a function that declares the variables above.
Typed convert_expression(std::string_view expression) {
  const auto stage = request::StageKind::Fragment;
  auto parsed = parse_stage(stage, "void main() {" + std::string(kVariables) + std::string(expression) + ";}");
  Converter converter({.stage = stage}, std::move(parsed->identifiers));
  std::string declarations;
  Typed typed;
  for (ast::Stmt& statement : *parsed->module.items[0].as<ast::Function>()->body) {
    if (auto* last = statement.as<ast::Stmt::Expr>()) {
      const T value = converter.expressions.expr(std::move(last->expr));
      print::write_expr(typed.text, value.expr, 0);
      typed.type = value.ty.glsl_name().value_or("?");
    } else {
      converter.statements.convert(statement);
      print::write_stmt(declarations, statement, 1);
    }
  }
  for (const auto& error : converter.state.diagnostics) typed.errors.push_back(error.message);

  std::string glsl = "#version 450\n";
  for (const ast::Item& helper : converter.state.helpers.items(converter.state.names.prefix()))
    print::write_item(glsl, helper);
  glsl += "void main() {\n" + declarations + "  " + typed.type + " result = " + typed.text + ";\n}\n";
  for (const auto& error : language::compile(stage, glsl).errors) typed.refusals.push_back(error.message);
  return typed;
}

TEST(Operators, WriteOutWhatTheDialectConvertsSilently) {
  struct Row {
    std::string_view source, text, type;
  };
  const Row rows[] = {
      // Arithmetic: the narrower vector and the more general kind win.
      {"i + f", "i + f", "float"},
      {"i3 * 0.5", "vec3(i3) * 0.5", "vec3"},
      {"2 * f3", "2 * f3", "vec3"},
      {"f4 + f2", "f4.xy + f2", "vec2"},
      {"f3 - f4", "f3 - f4.xyz", "vec3"},
      {"i + u", "i + u", "uint"},
      {"i3 + u3", "i3 + u3", "uvec3"},
      {"b + f3", "float(b) + f3", "vec3"},
      {"true + i", "1 + i", "int"},
      {"b + true", "float(b) + 1.0", "float"},
      {"f3 / i3", "f3 / vec3(i3)", "vec3"},
      {"(f4 + f3) * 2", "(f4.xyz + f3) * 2", "vec3"},

      // `%` keeps the sign of the left side, which GLSL has no operator for.
      {"i % 3", "i % 3", "int"},
      {"f % 2", "_zv_fmod(f, 2.0)", "float"},
      {"f3 % 2.0", "_zv_fmod(f3, vec3(2.0))", "vec3"},
      {"i3 % f", "_zv_fmod(vec3(i3), vec3(f))", "vec3"},
      {"f4 % f2", "_zv_fmod(f4.xy, f2)", "vec2"},

      // Comparisons with a whole number stay exact.
      {"i < 2147483648.0", "float(i) < 2147483648.0", "bool"},
      {"u < 2147483648.0", "u < 2147483648u", "bool"},
      {"u < 4294967296.0", "float(u) < 4294967296.0", "bool"},
      {"i < 010.0", "i < 10", "bool"},
      {"i < 2.0", "i < 2", "bool"},
      {"u == 3.0f", "u == 3u", "bool"},
      {"1. > i", "1 > i", "bool"},
      {"i < 2.5", "float(i) < 2.5", "bool"},
      {"i < 1e3", "float(i) < 1e3", "bool"},
      {"b == 1", "int(b) == 1", "bool"},
      {"i != u", "i != u", "bool"},
      {"f3 == f3", "f3 == f3", "bool"},

      {"b && 2", "b && (2 != 0)", "bool"},
      {"f || u", "(f != 0.0) || (u != 0u)", "bool"},
      {"!i", "(i == 0)", "bool"},
      {"!u", "(u == 0u)", "bool"},
      {"!f", "(f == 0.0)", "bool"},
      {"!b", "!b", "bool"},

      // Bits: the left side decides, or an int would end as a uint that no int takes.
      {"i & u", "i & int(u)", "int"},
      {"u ^ 1", "u ^ 1u", "uint"},
      {"u3 | i", "u3 | uint(i)", "uvec3"},
      {"i << 2u", "i << 2u", "int"},
      {"b & i > 1", "int(b) & int(i > 1)", "int"},
      {"u | b", "u | uint(b)", "uint"},
      {"~u", "~u", "uint"},
      {"-i3", "-i3", "ivec3"},
      {"-(f > 1)", "-int((f > 1.0))", "int"},

      {"m3 + m3", "m3 + m3", "mat3"},
      {"m4 * 2.0", "m4 * 2.0", "mat4"},
      {"2.0 * m23", "2.0 * m23", "mat2x3"},
      {"m3 * m23", "m3 * m23", "mat2x3"},

      // Swizzles, also on scalars.
      {"f4.bgr", "f4.bgr", "vec3"},
      {"f.xxx", "vec3(f)", "vec3"},
      {"i.x", "i", "int"},
      {"f2.xxyy.w", "f2.xxyy.w", "float"},
      {"m23[1]", "m23[1]", "vec3"},
      {"f3[1.0]", "f3[int(1.0)]", "float"},
      {"f3[true]", "f3[1]", "float"},

      {"b ? 1 : 2.0", "b ? 1.0 : 2.0", "float"},
      {"f ? f3 : 0", "f != 0.0 ? f3 : vec3(0.0)", "vec3"},
      {"b ? f4 : f3", "b ? f4.xyz : f3", "vec3"},
      {"b ? true : 1", "b ? 1 : 1", "int"},
      {"b ? i3 : f2", "b ? vec3(i3).xy : f2", "vec2"},

      // Assignments convert to the target.
      {"i = f4", "i = int(f4.x)", "int"},
      {"f3 = 1", "f3 = vec3(1.0)", "vec3"},
      {"f3 = f4", "f3 = f4.xyz", "vec3"},
      {"i3 = f4", "i3 = ivec3(f4.xyz)", "ivec3"},
      {"b = i", "b = (i != 0)", "bool"},
      {"b3 = f3", "b3 = bvec3(f3)", "bvec3"},
      {"u = 7", "u = 7u", "uint"},
      {"i = 7u", "i = 7", "int"},
      {"u = 0x7", "u = uint(0x7)", "uint"},
      {"f = 0x10", "f = 16.0", "float"},
      {"m3 = m4", "m3 = mat3(m4)", "mat3"},
      {"f3 = f3 + float2(1, 2)", "f3 = f3 + vec3(vec2(1, 2), 0.0)", "vec3"},
      {"f3 += f4", "f3 += f4.xyz", "vec3"},
      {"f3 += i3", "f3 += vec3(i3)", "vec3"},
      {"f3 *= i", "f3 *= i", "vec3"},
      {"f += i", "f += i", "float"},
      {"f += b", "f += float(b)", "float"},
      {"f += b3", "f += float(b3.x)", "float"},
      {"i += 1.5", "i = int(float(i) + 1.5)", "int"},
      {"i |= u", "i |= int(u)", "int"},
      {"i |= b", "i |= int(b)", "int"},
      {"b &= f > 1", "b = ((int(b) & int(f > 1.0)) != 0)", "bool"},
      {"u <<= i", "u <<= i", "uint"},

      // An int times a half is not an int times zero.
      {"i *= 0.5", "i = int(float(i) * 0.5)", "int"},
      {"i3 /= f3", "i3 = ivec3(vec3(i3) / f3)", "ivec3"},
      {"f %= i", "f = _zv_fmod(f, float(i))", "float"},
      {"f3 %= 0.5", "f3 = _zv_fmod(f3, vec3(0.5))", "vec3"},
      {"i %= 2.0", "i = int(_zv_fmod(float(i), 2.0))", "int"},

      {"(float3)f", "vec3(f)", "vec3"},
      {"(float2)f4", "vec2(f4)", "vec2"},
      {"float3(f2, b)", "vec3(f2, float(b))", "vec3"},
      {"int3(1)", "ivec3(1)", "ivec3"},

      // Literals that GLSL spells differently.
      {"1f + 1.0L", "1.0 + 1.0", "float"},
      {"0x1Fu + 5ul", "0x1Fu + 5u", "uint"},
  };
  for (const Row& row : rows) {
    const Typed typed = convert_expression(row.source);
    EXPECT_EQ(typed.text, row.text) << row.source;
    EXPECT_EQ(typed.type, row.type) << row.source;
    EXPECT_THAT(typed.errors, IsEmpty()) << row.source;
    EXPECT_THAT(typed.refusals, IsEmpty()) << row.source;
  }
}

TEST(Operators, RefuseWhatTheDialectRefuses) {
  struct Row {
    std::string_view source, text, type, error;
  };
  const Row rows[] = {
      {"m4 * f4", "m4 * f4", "vec4", "Zirevavev Ozaraz requires `mul` for matrix/vector multiplication"},
      {"f3 * m23", "f3 * m23", "vec2", "Zirevavev Ozaraz requires `mul` for matrix/vector multiplication"},
      {"float3(1.0)", "vec3(1.0)", "vec3",
       "`float3` requires 3 numeric components, got 1; use an explicit cast for broadcast or truncation"},
      {"vec4(f3, f2)", "vec4(f3, f2)", "vec4",
       "`vec4` requires 4 numeric components, got 5; use an explicit cast for broadcast or truncation"},
      {"ivec2(f2)", "ivec2(f2)", "ivec2",
       "unsupported construct `ivec2`: Zirevavev Ozaraz does not define this GLSL type; use the HLSL int/uint/bool "
       "vector spelling"},
  };
  for (const Row& row : rows) {
    const Typed typed = convert_expression(row.source);
    EXPECT_EQ(typed.text, row.text);
    EXPECT_EQ(typed.type, row.type);
    EXPECT_THAT(typed.errors, ::testing::ElementsAre(std::string(row.error)));
  }
}

// Nothing is known of `lost`, and the converter leaves it to the compiler.
TEST(Operators, LeaveUnknownTypesAlone) {
  EXPECT_EQ(convert_expression("lost + 1").text, "lost + 1");
  EXPECT_EQ(convert_expression("f = lost").text, "f = float(lost)");
  EXPECT_EQ(convert_expression("f3 = lost").text, "f3 = lost");
  EXPECT_EQ(convert_expression("!lost").text, "!bool(lost)");
  EXPECT_EQ(convert_expression("f.foo").type, "?");
  EXPECT_EQ(convert_expression("f2.xyz").type, "?");
  EXPECT_EQ(convert_expression("f4.xg").type, "?");
}

}  // namespace
}  // namespace xlat::dialect::convert
