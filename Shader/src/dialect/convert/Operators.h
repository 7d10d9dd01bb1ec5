// Types the dialect's operators and swizzles, and writes what GLSL accepts for them.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

class Converter;

class Operators {
 public:
  explicit Operators(Converter& converter) : c_(converter) {}

  // Converts a Binary node where it stands, and returns its type. `expected` is what the surrounding construct expects
  // of it, or null.
  ty::Ty binary(ast::Expr& expr, const ty::Ty* expected);
  // An operation on converted operands. Assignment operators never come here.
  T binary_typed(lexer::Operator op, T&& lhs, T&& rhs, ast::Span at);
  T unary(lexer::Operator op, ast::Expr&& operand, ast::Span at);

  // `%` of floats, scalars or vectors: a call of the helper that GLSL lacks.
  T float_remainder(T&& lhs, T&& rhs, ast::Span at);

 private:
  T comparison(lexer::Operator op, T&& lhs, T&& rhs, ast::Span at);
  T arithmetic(lexer::Operator op, T&& lhs, T&& rhs, ast::Span at);
  T matrix_arithmetic(lexer::Operator op, T&& lhs, T&& rhs, ast::Span at);
  T bitwise(lexer::Operator op, T&& lhs, T&& rhs, ast::Span at);

  Converter& c_;
};

// What GLSL's `l * r` gives when a matrix takes part.
ty::Ty product_type(const ty::Ty& l, const ty::Ty& r);

// The type of `.name` on a vector of this kind and width (a scalar has width 1), or nothing when it is no swizzle.
std::optional<ty::Ty> swizzle_type(ty::ScalarKind kind, std::uint8_t width, std::string_view name);

}  // namespace xlat::dialect::convert
