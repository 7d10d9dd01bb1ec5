// The conversions that the dialect makes silently and GLSL wants written out: a scalar for a vector, a wide vector for
// a narrow one, a number for a bool. Who converts what is up to the callers; a pair of types without a rule passes
// unchanged, for the GLSL compiler to judge. Pure functions. What they build has the range of the value they convert.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

// The value as the target type wants it.
ast::Expr coerce(T&& value, const ty::Ty& target);

// A scalar of one kind as a scalar of another; literals stay literals where they can.
ast::Expr scalar_convert(ast::Expr&& expr, ty::ScalarKind from, ty::ScalarKind to);
// A scalar or vector with another kind of element; anything else unchanged.
T convert_kind(T&& value, ty::ScalarKind kind);

// A number beside the zero of its kind: `e != 0u`.
ast::Expr against_zero(lexer::Operator op, ast::Expr&& number, ty::ScalarKind kind);
// As an operand of && || ^^, and as a condition that stands alone.
ast::Expr bool_operand(T&& value);
ast::Expr cond_of(T&& value);

// The first components: `.x`, `.xy`, `.xyz`, for any other width `.xyzw`.
ast::Expr truncate(ast::Expr&& expr, std::uint8_t width);
// A scalar as a vector, a wider vector as a narrower one; anything else unchanged.
T broadcast(T scalar, std::uint8_t width);
T narrow_to(T vector, std::uint8_t width);
// A vec2 as a vec3 that ends in 0.
T pad_to_vec3(T&& value);

// `vec3(...)`: the constructor of a type that has a GLSL name.
ast::Expr ctor_expr(const ty::Ty& type, std::vector<ast::Expr> args, ast::Span at);
// The same for arguments as they were converted.
T typed_ctor(const ty::Ty& type, std::vector<T> args, ast::Span at);
// What the constructor of a vector or matrix holds; nothing for other types.
std::optional<ty::ScalarKind> element_kind(const ty::Ty& type);
// The arguments of a constructor; bools become the element kind when there is one other than bool.
std::vector<ast::Expr> constructor_args(std::optional<ty::ScalarKind> element, std::vector<T> args);

// Puts a value in the place of the expression that it was made of, and returns its type.
ty::Ty put(T&& value, ast::Expr& place);

// The expressions alone.
std::vector<ast::Expr> exprs_of(std::vector<T> values);

// `target = value` as an expression.
ast::Expr assignment(ast::Expr&& target, ast::Expr&& value, ast::Span at);

// The integer that a literal stands for; a leading zero does not mean octal. Nothing for a floating literal, or one
// that 64 bits don't hold.
std::optional<std::int64_t> parse_int_literal(std::string_view text);

// The variable that an assignment to this expression changes, or null: `a` of `(a.b[i])`. A view into the expression.
const std::string* root_ident(const ast::Expr& expr);

}  // namespace xlat::dialect::convert
