#include "legalize/Uniforms.h"

#include "base/Text.h"
#include "dialect/Ast.h"

namespace xlat::uniforms {

using dialect::ty::Ty;
using text::quote;

std::optional<UniformType> parse_type(std::string_view word) {
  auto type = dialect::ty::builtin_type(word);
  if (!type || !(type->is(Ty::Tag::Scalar) || type->is(Ty::Tag::Vector) || type->is(Ty::Tag::Matrix)))
    return std::nullopt;
  return type;
}

std::string UniformError::text() const {
  const std::string message = std::visit(
      dialect::ast::Overloaded{
          [](const UnsupportedType& e) { return "unsupported GlobalUniforms member type " + quote(e.type); },
          [](const UnresolvedArray& e) {
            return "unresolved GlobalUniforms member array suffix " + quote(e.suffix) + " of member " +
                   quote(e.member) + " in the " + std::string(request::stage_word(e.stage)) + " stage (" +
                   std::string(request::stage_name(e.stage)) +
                   ") (the bound must be a decimal integer, or a macro or combo with a decimal integer value)";
          },
          [](const Conflict& e) {
            return "conflicting GlobalUniforms member declarations for " + quote(e.member) + ": " + quote(e.existing) +
                   " against " + quote(e.added);
          },
      },
      kind);
  return text::sanitize(message);
}

}  // namespace xlat::uniforms
