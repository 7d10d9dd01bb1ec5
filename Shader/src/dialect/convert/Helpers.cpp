#include "dialect/convert/Helpers.h"

#include <algorithm>
#include <utility>

#include "base/Error.h"
#include "dialect/Expand.h"
#include "dialect/Parse.h"
#include "source/Lexer.h"

namespace xlat::dialect::convert {
namespace {

using ty::ScalarKind;
using ty::Ty;

std::string word(const Ty& ty) { return std::string(ty.glsl_name().value()); }

std::string vector_word(ScalarKind kind, std::uint8_t width) {
  return word(width > 1 ? Ty::Vector(kind, width) : Ty::Scalar(kind));
}

std::string source(const HelperKind::Clip& clip, std::string_view prefix) {
  const std::string type = vector_word(ScalarKind::Float, clip.width);
  const std::string negative = clip.width > 1 ? "any(lessThan(v, " + type + "(0.0)))" : "v < 0.0";
  return "void " + std::string(prefix) + "clip(" + type + " v) { if (" + negative + ") { discard; } }\n";
}

std::string source(const HelperKind::Modf& modf, std::string_view prefix) {
  std::string value, integral, whole;
  if (modf.columns == 0) {
    value = vector_word(ScalarKind::Float, modf.rows);
    integral = vector_word(modf.kind, modf.rows);
    whole = "trunc(x)";
  } else {
    value = integral = word(Ty::Matrix(modf.columns, modf.rows));
    whole = value + "(";
    for (int column = 0; column < modf.columns; ++column)
      whole += (column > 0 ? ", " : "") + ("trunc(x[" + std::to_string(column)) + "])";
    whole += ")";
  }
  return value + " " + modf.name(prefix) + "(" + value + " x, out " + integral + " integral) { " + value +
         " whole = " + whole + "; integral = " + integral + "(whole); return x - whole; }\n";
}

// Without the lights of a scene: lit from where the viewer stands.
std::string source(const HelperKind::Lighting&, std::string_view) {
  return R"(vec3 PerformLighting_V1(vec3 worldPos, vec3 albedo, vec3 normal, vec3 viewVector, vec3 specularTint, vec3 ambientF0, float roughness, float metallic) {
  return albedo * clamp(dot(normalize(normal), normalize(viewVector)), 0.0, 1.0);
}
vec3 PerformLighting_V1(vec3 worldPos, vec3 albedo, vec3 normal, vec3 viewVector, vec3 specularTint, vec3 ambientF0, float roughness, float metallic, float ao) {
  return albedo * clamp(dot(normalize(normal), normalize(viewVector)), 0.0, 1.0) * ao;
}
)";
}

// OpFRem, the remainder that takes the sign of x.
std::string source(const HelperKind::Remainder& remainder, std::string_view prefix) {
  const std::string type = vector_word(ScalarKind::Float, remainder.width);
  return "spirv_instruction(id = 140) " + type + " " + std::string(prefix) + "fmod(" + type + " x, " + type + " y);\n";
}

}  // namespace

std::string HelperKind::Modf::name(std::string_view prefix) const {
  return std::string(prefix) + "modf_" + std::to_string(columns) + "_" + std::to_string(rows) + "_" +
         word(Ty::Scalar(kind));
}

std::vector<ast::Item> Helpers::items(std::string_view prefix) const {
  const bool has_instructions = std::ranges::any_of(
      needed_, [](const Kind& kind) { return std::holds_alternative<HelperKind::Remainder>(kind); });
  std::string text = has_instructions ? "#extension GL_EXT_spirv_intrinsics : require\n" : "";
  for (const Kind& kind : needed_) text += std::visit([&](const auto& helper) { return source(helper, prefix); }, kind);
  if (text.empty()) return {};

  const std::vector<lexer::Token> tokens = lexer::lex(text);
  auto expansion = expand::expand(tokens);
  error::expect(expansion.ok(), "helper text has no macros");
  auto module = parse::parse(expansion->tokens);
  error::expect(module.ok(), "helper text parses");
  return std::move(module->items);
}

}  // namespace xlat::dialect::convert
