#include "dialect/convert/Operators.h"

#include <algorithm>
#include <string>
#include <utility>

#include "dialect/convert/Converter.h"
#include "source/Characters.h"

namespace xlat::dialect::convert {
namespace {

using ast::Expr;
namespace ExprKind = ast::ExprKind;
using lexer::Operator;
using lexer::Precedence;
using ty::ScalarKind;
using ty::Ty;
using Tag = Ty::Tag;

// To the dialect a bool is a number, to GLSL it isn't.
bool is_bool(const T& value) { return value.ty.is_numeric() && value.ty.kind == ScalarKind::Bool; }

Ty with_width(ScalarKind kind, std::uint8_t width) { return width > 1 ? Ty::Vector(kind, width) : Ty::Scalar(kind); }

T plain(Operator op, T&& lhs, T&& rhs, ast::Span at, Ty ty) {
  return {Expr(ExprKind::Binary{std::move(lhs.expr), op, std::move(rhs.expr)}, at.start, at.end), std::move(ty)};
}

bool is_comparison(Operator op) {
  return op.precedence() == Precedence::Equality || op.precedence() == Precedence::Relational;
}

bool is_arithmetic(Operator op) {
  return op.precedence() == Precedence::Additive || op.precedence() == Precedence::Multiplicative;
}

bool is_logical(Operator op) {
  return op.precedence() >= Precedence::LogicalOr && op.precedence() <= Precedence::LogicalAnd;
}

// The type of an operation that GLSL takes as the dialect writes it, which most are; nothing when it needs a closer
// look.
std::optional<Ty> type_as_written(Operator op, const Ty& lhs, const Ty& rhs) {
  if (!lhs.is_numeric() || !rhs.is_numeric() || lhs.kind != rhs.kind || lhs.kind == ScalarKind::Bool)
    return std::nullopt;
  if (lhs.is(Tag::Vector) && rhs.is(Tag::Vector) && lhs.width != rhs.width) return std::nullopt;
  if (is_comparison(op)) return Ty::Scalar(ScalarKind::Bool);
  if (!is_arithmetic(op) || op == Operator::Mod) return std::nullopt;
  return lhs.is(Tag::Vector) ? lhs : rhs;
}

// `float2(x, y)` or `CAST2(x)`: written out as a pair, which a sum may widen.
bool is_written_vec2(const Expr& expr) {
  const auto* call = expr.peeled().as<ExprKind::Call>();
  if (!call) return false;
  if (const auto* function = call->callee.as<ast::Callee::Name>()) return function->text == "CAST2";
  const auto* ctor = call->callee.as<ast::Callee::Ctor>();
  return ctor && ctor->type.name == "vec2" && ctor->type.dims.empty();
}

// The value of a literal like `2.0`: a whole number, written with a point.
std::optional<std::int64_t> whole_number(const Expr& expr) {
  const auto* literal = expr.peeled().as<ExprKind::Number>();
  if (!literal) return {};
  const std::string_view text = literal->text;
  const std::size_t point = text.find('.');
  if (point == text.npos || text.find_first_of("eE") != text.npos) return {};

  std::string_view fraction = text.substr(point + 1);
  while (fraction.ends_with('f') || fraction.ends_with('F')) fraction.remove_suffix(1);
  if (fraction.find_first_not_of('0') != fraction.npos) return {};
  return parse_int_literal(text.substr(0, point));
}

// A comparison of an integer with `2.0` stays one of integers, exact for all values.
void match_kinds(T& real, T& integer) {
  const bool is_unsigned = integer.ty.kind == ScalarKind::Uint;
  const auto whole = whole_number(real.expr);
  if (!whole || *whole > (is_unsigned ? std::int64_t{UINT32_MAX} : INT32_MAX)) {
    integer = convert_kind(std::move(integer), ScalarKind::Float);
    return;
  }
  const Expr& literal = real.expr.peeled();
  real = {Expr::number(std::to_string(*whole) + (is_unsigned ? "u" : ""), literal.start, literal.end), integer.ty};
}

}  // namespace

Ty Operators::binary(Expr& expr, const Ty* expected) {
  auto& node = *expr.as<ExprKind::Binary>();
  const Operator op = node.op;
  const Ty vec2 = Ty::Vector(ScalarKind::Float, 2);
  const Ty vec3 = Ty::Vector(ScalarKind::Float, 3);
  const bool widens = expected && (op == Operator::Add || op == Operator::Sub) && *expected == vec3;
  const bool widens_left = widens && is_written_vec2(*node.lhs);
  const bool widens_right = widens && is_written_vec2(*node.rhs);

  Ty left = c_.expressions.convert(*node.lhs);
  Ty right = c_.expressions.convert(*node.rhs);
  if (auto ty = type_as_written(op, left, right)) return *std::move(ty);

  T lhs = {std::move(*node.lhs), std::move(left)};
  T rhs = {std::move(*node.rhs), std::move(right)};
  if (widens_right && lhs.ty == vec3 && rhs.ty == vec2) {
    rhs = pad_to_vec3(std::move(rhs));
  } else if (widens_left && rhs.ty == vec3 && lhs.ty == vec2) {
    lhs = pad_to_vec3(std::move(lhs));
  }
  return put(binary_typed(op, std::move(lhs), std::move(rhs), {expr.start, expr.end}), expr);
}

T Operators::binary_typed(Operator op, T&& lhs, T&& rhs, ast::Span at) {
  if (is_comparison(op)) return comparison(op, std::move(lhs), std::move(rhs), at);
  if (is_arithmetic(op)) return arithmetic(op, std::move(lhs), std::move(rhs), at);
  if (!is_logical(op)) return bitwise(op, std::move(lhs), std::move(rhs), at);

  T left = {bool_operand(std::move(lhs)), {}};
  T right = {bool_operand(std::move(rhs)), {}};
  return plain(op, std::move(left), std::move(right), at, Ty::Scalar(ScalarKind::Bool));
}

T Operators::comparison(Operator op, T&& lhs, T&& rhs, ast::Span at) {
  // The library writes code for each number of arrays and structures that are compared.
  if (lhs.ty.is(Tag::Array) || lhs.ty.is(Tag::Struct)) {
    std::uint64_t& count = c_.state.compared_numbers;
    count += c_.state.numbers_in(lhs.ty);
    if (count >= State::kMostNumbers) c_.state.error(at, "the text compares arrays that are too large");
  }
  if (lhs.ty.is(Tag::Scalar) && rhs.ty.is(Tag::Scalar)) {
    if (lhs.ty.kind == ScalarKind::Bool) {
      lhs = convert_kind(std::move(lhs), rhs.ty.kind);
    } else if (rhs.ty.kind == ScalarKind::Bool) {
      rhs = convert_kind(std::move(rhs), lhs.ty.kind);
    } else if (lhs.ty.is_float() && rhs.ty.is_integer()) {
      match_kinds(lhs, rhs);
    } else if (lhs.ty.is_integer() && rhs.ty.is_float()) {
      match_kinds(rhs, lhs);
    }
  }
  return plain(op, std::move(lhs), std::move(rhs), at, Ty::Scalar(ScalarKind::Bool));
}

T Operators::arithmetic(Operator op, T&& lhs, T&& rhs, ast::Span at) {
  const auto takes_part = [](const Ty& ty) { return ty.is_numeric() || ty.is(Tag::Matrix); };
  if (!takes_part(lhs.ty) || !takes_part(rhs.ty)) return plain(op, std::move(lhs), std::move(rhs), at, Ty::Unknown());

  const auto number_beside = [](const Ty& other) {
    return other.is_numeric() && other.kind != ScalarKind::Bool ? other.kind : ScalarKind::Float;
  };
  if (lhs.ty.is_scalar(ScalarKind::Bool)) lhs = convert_kind(std::move(lhs), number_beside(rhs.ty));
  if (rhs.ty.is_scalar(ScalarKind::Bool)) rhs = convert_kind(std::move(rhs), number_beside(lhs.ty));

  if (lhs.ty.is(Tag::Matrix) || rhs.ty.is(Tag::Matrix))
    return matrix_arithmetic(op, std::move(lhs), std::move(rhs), at);

  if (lhs.ty.is(Tag::Vector) && rhs.ty.is(Tag::Vector)) {
    const std::uint8_t width = std::min(lhs.ty.width, rhs.ty.width);
    lhs = narrow_to(std::move(lhs), width);
    rhs = narrow_to(std::move(rhs), width);
  }
  if (op == Operator::Mod && (lhs.ty.is_float() || rhs.ty.is_float()))
    return float_remainder(std::move(lhs), std::move(rhs), at);

  // GLSL converts a scalar beside a float vector itself, but no vector.
  const ScalarKind kind = std::max(lhs.ty.kind, rhs.ty.kind);
  if (kind == ScalarKind::Float) {
    if (lhs.ty.is(Tag::Vector)) lhs = convert_kind(std::move(lhs), kind);
    if (rhs.ty.is(Tag::Vector)) rhs = convert_kind(std::move(rhs), kind);
  }
  const std::uint8_t width = std::max(lhs.ty.width, rhs.ty.width);
  return plain(op, std::move(lhs), std::move(rhs), at, with_width(kind, width));
}

T Operators::matrix_arithmetic(Operator op, T&& lhs, T&& rhs, ast::Span at) {
  Ty ty;
  if (op == Operator::Mul) {
    if (!c_.state.settings.accept_glsl && (lhs.ty.is(Tag::Vector) || rhs.ty.is(Tag::Vector)))
      c_.state.error(at, "Zirevavev Ozaraz requires `mul` for matrix/vector multiplication");
    ty = product_type(lhs.ty, rhs.ty);
  } else if (lhs.ty == rhs.ty || rhs.ty.is(Tag::Scalar)) {
    ty = lhs.ty;
  } else if (lhs.ty.is(Tag::Scalar)) {
    ty = rhs.ty;
  }
  return plain(op, std::move(lhs), std::move(rhs), at, std::move(ty));
}

T Operators::float_remainder(T&& lhs, T&& rhs, ast::Span at) {
  lhs = convert_kind(std::move(lhs), ScalarKind::Float);
  rhs = convert_kind(std::move(rhs), ScalarKind::Float);
  const std::uint8_t width = std::max(lhs.ty.width, rhs.ty.width);
  if (width > 1) {
    lhs = broadcast(std::move(lhs), width);
    rhs = broadcast(std::move(rhs), width);
  }

  c_.state.helpers.need(HelperKind::Remainder{std::max<std::uint8_t>(width, 1)});
  Expr call = Expr::call(c_.state.names.prefix() + "fmod", ast::list(std::move(lhs.expr), std::move(rhs.expr)),
                         at.start, at.end);
  return {std::move(call), with_width(ScalarKind::Float, width)};
}

T Operators::bitwise(Operator op, T&& lhs, T&& rhs, ast::Span at) {
  if (is_bool(lhs)) lhs = convert_kind(std::move(lhs), rhs.ty.is_integer() ? rhs.ty.kind : ScalarKind::Int);
  // GLSL would make an int of a uint's partner a uint, and then refuse to assign it to an int.
  const bool shift = op == Operator::Shl || op == Operator::Shr;
  const bool converts = is_bool(rhs) || (!shift && rhs.ty.is_integer());
  if (lhs.ty.is_integer() && converts) rhs = convert_kind(std::move(rhs), lhs.ty.kind);
  Ty ty = lhs.ty.is_integer() ? lhs.ty : Ty::Unknown();
  return plain(op, std::move(lhs), std::move(rhs), at, std::move(ty));
}

T Operators::unary(Operator op, Expr&& operand, ast::Span at) {
  if (op == Operator::Increment || op == Operator::Decrement)
    if (const std::string* root = root_ident(operand)) c_.state.note_write(*root);

  T value = c_.expressions.expr(std::move(operand));
  const auto prefixed = [&](Operator prefix, Expr&& expr) {
    return Expr(ExprKind::Unary{prefix, std::move(expr)}, at.start, at.end);
  };
  if (op != Operator::Not) {
    if (is_bool(value)) value = convert_kind(std::move(value), ScalarKind::Int);
    return {prefixed(op, std::move(value.expr)), std::move(value.ty)};
  }

  const Ty boolean = Ty::Scalar(ScalarKind::Bool);
  if (!value.ty.is(Tag::Scalar) || value.ty.kind == ScalarKind::Bool)
    return {prefixed(op, bool_operand(std::move(value))), boolean};

  return {Expr::paren(against_zero(Operator::Equal, std::move(value.expr), value.ty.kind)), boolean};
}

Ty product_type(const Ty& l, const Ty& r) {
  if (l.is(Tag::Matrix) && r.is(Tag::Matrix)) return l.cols == r.rows ? Ty::Matrix(r.cols, l.rows) : Ty::Unknown();
  if (l.is(Tag::Matrix) && r.is(Tag::Scalar)) return l;
  if (l.is(Tag::Scalar) && r.is(Tag::Matrix)) return r;
  if (l.is_vector(ScalarKind::Float) && r.is(Tag::Matrix) && l.width == r.rows)
    return Ty::Vector(ScalarKind::Float, r.cols);
  if (l.is(Tag::Matrix) && r.is_vector(ScalarKind::Float) && l.cols == r.width)
    return Ty::Vector(ScalarKind::Float, l.rows);
  return Ty::Unknown();
}

std::optional<Ty> swizzle_type(ScalarKind kind, std::uint8_t width, std::string_view name) {
  if (name.empty() || name.size() > 4) return std::nullopt;
  for (const std::string_view components : {"xyzw", "rgba", "stpq"}) {
    if (components.find(name.front()) == components.npos) continue;
    const std::string_view reachable = components.substr(0, width);
    if (name.find_first_not_of(reachable) != name.npos) return std::nullopt;
    return with_width(kind, static_cast<std::uint8_t>(name.size()));
  }
  return std::nullopt;
}

}  // namespace xlat::dialect::convert
