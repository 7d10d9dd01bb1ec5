#include "dialect/convert/Coerce.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <string>
#include <utility>

#include "source/Characters.h"

namespace xlat::dialect::convert {
namespace {

using ast::Expr;
namespace ExprKind = ast::ExprKind;
using lexer::Operator;
using ty::ScalarKind;
using ty::Ty;
using Tag = Ty::Tag;

// By ScalarKind; a bool has no literal of its own here.
constexpr std::array<std::string_view, 4> kZero = {"", "0", "0u", "0.0"};
constexpr std::array<std::string_view, 4> kOne = {"", "1", "1u", "1.0"};

std::string_view of(const std::array<std::string_view, 4>& texts, ScalarKind kind) {
  return texts[static_cast<std::size_t>(kind)];
}

ast::Span span_of(const Expr& expr) { return {expr.start, expr.end}; }

Expr scalar_ctor(ScalarKind kind, Expr&& expr) {
  const ast::Span at = span_of(expr);
  return ctor_expr(Ty::Scalar(kind), ast::list(std::move(expr)), at);
}

std::string_view without_suffix(std::string_view text, std::string_view suffixes) {
  const std::size_t last = text.find_last_not_of(suffixes);
  return text.substr(0, last == text.npos ? 0 : last + 1);
}

bool is_decimal(std::string_view text) {
  return !text.empty() && std::all_of(text.begin(), text.end(), characters::is_digit);
}

bool is_hexadecimal(std::string_view text) { return text.starts_with("0x") || text.starts_with("0X"); }

// The literal as a literal of another kind, or an empty text when only a constructor can convert it.
std::string convert_literal(std::string_view text, ScalarKind from, ScalarKind to) {
  if (to == ScalarKind::Int && from == ScalarKind::Uint) {
    const std::string_view digits = without_suffix(text, "uU");
    return is_decimal(digits) ? std::string(digits) : "";
  }
  if (to == ScalarKind::Uint && from == ScalarKind::Int) return is_decimal(text) ? std::string(text) + "u" : "";
  if (to != ScalarKind::Float) return "";

  if (is_hexadecimal(text)) {
    const auto value = parse_int_literal(text);
    return value ? std::to_string(*value) + ".0" : "";
  }
  const std::string_view digits = without_suffix(text, "uUlL");
  return is_decimal(digits) ? std::string(digits) + ".0" : "";
}

}  // namespace

Expr coerce(T&& value, const Ty& target) {
  const Ty& from = value.ty;
  if (from.is(Tag::Unknown)) {
    const bool number = target.is(Tag::Scalar) && target.kind != ScalarKind::Bool;
    return number ? scalar_ctor(target.kind, std::move(value.expr)) : std::move(value.expr);
  }
  if (from == target) return std::move(value.expr);

  const ast::Span at = span_of(value.expr);
  const auto construct = [&](Expr&& expr) { return ctor_expr(target, ast::list(std::move(expr)), at); };

  if (from.is(Tag::Scalar) && target.is(Tag::Scalar))
    return scalar_convert(std::move(value.expr), from.kind, target.kind);
  if (from.is(Tag::Scalar) && target.is(Tag::Vector))
    return construct(scalar_convert(std::move(value.expr), from.kind, target.kind));
  if (from.is(Tag::Vector) && target.is(Tag::Scalar))
    return scalar_convert(truncate(std::move(value.expr), 1), from.kind, target.kind);
  if (from.is(Tag::Vector) && target.is(Tag::Vector) && from.width >= target.width) {
    Expr cut = from.width > target.width ? truncate(std::move(value.expr), target.width) : std::move(value.expr);
    return from.kind == target.kind ? std::move(cut) : construct(std::move(cut));
  }
  if (from.is(Tag::Matrix) && target.is(Tag::Matrix) && from.cols >= target.cols && from.rows >= target.rows)
    return construct(std::move(value.expr));
  return std::move(value.expr);
}

Expr scalar_convert(Expr&& expr, ScalarKind from, ScalarKind to) {
  if (from == to) return expr;
  if (to == ScalarKind::Bool) return Expr::paren(against_zero(Operator::NotEqual, std::move(expr), from));
  if (const auto* literal = expr.as<ExprKind::Bool>(); literal && from == ScalarKind::Bool)
    return Expr::number(of(literal->value ? kOne : kZero, to), expr.start, expr.end);
  if (const auto* literal = expr.as<ExprKind::Number>()) {
    const std::string converted = convert_literal(literal->text, from, to);
    if (!converted.empty()) return Expr::number(converted, expr.start, expr.end);
  }
  return scalar_ctor(to, std::move(expr));
}

T convert_kind(T&& value, ScalarKind kind) {
  const bool scalar = value.ty.is(Tag::Scalar);
  if ((!scalar && !value.ty.is(Tag::Vector)) || value.ty.kind == kind) return value;

  const Ty ty = value.ty.with_kind(kind);
  const ast::Span at = span_of(value.expr);
  Expr expr = scalar ? scalar_convert(std::move(value.expr), value.ty.kind, kind)
                     : ctor_expr(ty, ast::list(std::move(value.expr)), at);
  return {std::move(expr), ty};
}

Expr against_zero(Operator op, Expr&& number, ScalarKind kind) {
  const ast::Span at = span_of(number);
  return Expr::binary(op, std::move(number), Expr::number(of(kZero, kind), at.start, at.end));
}

Expr bool_operand(T&& value) {
  const bool number = value.ty.is(Tag::Scalar) && value.ty.kind != ScalarKind::Bool;
  Expr condition = cond_of(std::move(value));
  return number ? Expr::paren(std::move(condition)) : std::move(condition);
}

Expr cond_of(T&& value) {
  if (value.ty.is(Tag::Unknown)) return scalar_ctor(ScalarKind::Bool, std::move(value.expr));
  if (!value.ty.is(Tag::Scalar) || value.ty.kind == ScalarKind::Bool) return std::move(value.expr);
  return against_zero(Operator::NotEqual, std::move(value.expr), value.ty.kind);
}

Expr truncate(Expr&& expr, std::uint8_t width) {
  constexpr std::string_view kComponents = "xyzw";
  return Expr::member(std::move(expr), kComponents.substr(0, width >= 1 && width <= 3 ? width : 4));
}

T broadcast(T scalar, std::uint8_t width) {
  if (!scalar.ty.is(Tag::Scalar)) return scalar;
  const Ty ty = Ty::Vector(scalar.ty.kind, width);
  const ast::Span at = span_of(scalar.expr);
  return {ctor_expr(ty, ast::list(std::move(scalar.expr)), at), ty};
}

T narrow_to(T vector, std::uint8_t width) {
  if (!vector.ty.is(Tag::Vector) || vector.ty.width <= width) return vector;
  const ScalarKind kind = vector.ty.kind;
  return {truncate(std::move(vector.expr), width), width == 1 ? Ty::Scalar(kind) : Ty::Vector(kind, width)};
}

T pad_to_vec3(T&& value) {
  const Ty vec3 = Ty::Vector(ScalarKind::Float, 3);
  const ast::Span at = span_of(value.expr);
  return {ctor_expr(vec3, ast::list(std::move(value.expr), Expr::number("0.0", at.start, at.end)), at), vec3};
}

Expr ctor_expr(const Ty& type, std::vector<Expr> args, ast::Span at) {
  return Expr::ctor(type.glsl_name().value(), std::move(args), at.start, at.end);
}

T typed_ctor(const Ty& type, std::vector<T> args, ast::Span at) {
  return {ctor_expr(type, constructor_args(element_kind(type), std::move(args)), at), type};
}

std::optional<ScalarKind> element_kind(const Ty& type) {
  if (type.is(Tag::Vector)) return type.kind;
  if (type.is(Tag::Matrix)) return ScalarKind::Float;
  return std::nullopt;
}

std::vector<Expr> constructor_args(std::optional<ScalarKind> element, std::vector<T> args) {
  std::vector<Expr> exprs;
  exprs.reserve(args.size());
  for (T& arg : args) {
    const bool converts = element && *element != ScalarKind::Bool && arg.ty.is_scalar(ScalarKind::Bool);
    exprs.push_back(converts ? convert_kind(std::move(arg), *element).expr : std::move(arg.expr));
  }
  return exprs;
}

Ty put(T&& value, Expr& place) {
  place = std::move(value.expr);
  return std::move(value.ty);
}

std::vector<Expr> exprs_of(std::vector<T> values) {
  std::vector<Expr> exprs;
  exprs.reserve(values.size());
  for (T& value : values) exprs.push_back(std::move(value.expr));
  return exprs;
}

Expr assignment(Expr&& target, Expr&& value, ast::Span at) {
  return Expr(ExprKind::Assign{std::move(target), Operator::Assign, std::move(value)}, at.start, at.end);
}

std::optional<std::int64_t> parse_int_literal(std::string_view text) {
  text = without_suffix(text, "uU");
  const bool hexadecimal = is_hexadecimal(text);
  if (hexadecimal) text.remove_prefix(2);
  // from_chars takes a minus itself, but not this sign.
  if (text.starts_with('+')) {
    text.remove_prefix(1);
    if (text.starts_with('-')) return std::nullopt;
  }

  std::int64_t value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, hexadecimal ? 16 : 10);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return value;
}

const std::string* root_ident(const Expr& expr) {
  const Expr* at = &expr;
  while (true) {
    if (const auto* ident = at->as<ExprKind::Ident>()) return &ident->text;
    if (const auto* paren = at->as<ExprKind::Paren>()) {
      at = &*paren->inner;
    } else if (const auto* index = at->as<ExprKind::Index>()) {
      at = &*index->base;
    } else if (const auto* member = at->as<ExprKind::Member>()) {
      at = &*member->base;
    } else {
      return nullptr;
    }
  }
}

}  // namespace xlat::dialect::convert
