#include "dialect/convert/ShapeArguments.h"

#include <algorithm>
#include <utility>

#include "dialect/convert/Coerce.h"

namespace xlat::dialect::convert {
namespace {

using builtins::Class;
using ty::ScalarKind;
using ty::Ty;
using Tag = Ty::Tag;

constexpr Pos kOne[] = {Pos::Widened};
constexpr Pos kTwoAlike[] = {Pos::Widened, Pos::Widened};
constexpr Pos kSecondKept[] = {Pos::Widened, Pos::Kept};
constexpr Pos kStep[] = {Pos::Kept, Pos::Widened};
constexpr Pos kSmoothstep[] = {Pos::KeptTogether, Pos::KeptTogether, Pos::Widened};
constexpr Pos kClamp[] = {Pos::Widened, Pos::KeptTogether, Pos::KeptTogether};
constexpr Pos kMix[] = {Pos::Widened, Pos::Widened, Pos::Kept};

std::span<const Pos> positions(Class rule) {
  switch (rule) {
    case Class::OneFloating:
    case Class::OneSigned:
      return kOne;
    case Class::TwoAlike:
      return kTwoAlike;
    case Class::MinMax:
    case Class::Mod:
      return kSecondKept;
    case Class::Step:
      return kStep;
    case Class::Smoothstep:
      return kSmoothstep;
    case Class::Clamp:
      return kClamp;
    case Class::Mix:
      return kMix;
    default:
      return {};
  }
}

bool keeps_integers(Class rule) { return rule == Class::OneSigned || rule == Class::MinMax || rule == Class::Clamp; }

// The kind that all arguments can have.
ScalarKind common_kind(Class rule, const std::vector<T>& args) {
  if (!keeps_integers(rule)) return ScalarKind::Float;
  ScalarKind kind = ScalarKind::Int;
  for (const T& arg : args) kind = std::max(kind, arg.ty.kind);
  return kind;
}

// The width of the narrowest vector, or 0 without any.
std::uint8_t common_width(const std::vector<T>& args) {
  std::uint8_t width = 0;
  for (const T& arg : args)
    if (arg.ty.is(Tag::Vector)) width = width == 0 ? arg.ty.width : std::min(width, arg.ty.width);
  return width;
}

}  // namespace

std::span<const Pos> positions(Class rule, std::size_t argument_count) {
  const std::span<const Pos> all = positions(rule);
  return all.size() == argument_count ? all : std::span<const Pos>();
}

Shaped shape_args(Class rule, std::vector<T> args) {
  const std::span<const Pos> places = positions(rule, args.size());
  if (places.empty()) return {std::move(args), Ty::Unknown()};

  const auto convert_all = [&](ScalarKind kind, auto&& which) {
    for (T& arg : args)
      if (arg.ty.kind != kind && which(arg)) arg = convert_kind(std::move(arg), kind);
  };
  if (!std::ranges::all_of(args, [](const T& arg) { return arg.ty.is_numeric(); })) {
    // GLSL finds the right overload itself, when no integer among the arguments misleads it.
    const auto is_literal = [](const T& arg) { return arg.expr.as<ast::ExprKind::Number>() != nullptr; };
    if (!keeps_integers(rule)) convert_all(ScalarKind::Float, is_literal);
    return {std::move(args), Ty::Unknown()};
  }

  convert_all(ScalarKind::Float, [](const T& arg) { return arg.ty.is_scalar(ScalarKind::Bool); });
  const ScalarKind kind = common_kind(rule, args);
  convert_all(kind, [](const T&) { return true; });

  const std::uint8_t width = common_width(args);
  if (width == 0) return {std::move(args), Ty::Scalar(kind)};

  bool keeps_together = true;
  for (std::size_t i = 0; i < args.size(); ++i)
    if (places[i] == Pos::KeptTogether && args[i].ty.is(Tag::Vector)) keeps_together = false;
  for (std::size_t i = 0; i < args.size(); ++i) {
    const bool widened = places[i] == Pos::Widened || (places[i] == Pos::KeptTogether && !keeps_together);
    if (args[i].ty.width > width) args[i] = narrow_to(std::move(args[i]), width);
    if (widened && args[i].ty.is(Tag::Scalar)) args[i] = broadcast(std::move(args[i]), width);
  }
  return {std::move(args), Ty::Vector(kind, width)};
}

}  // namespace xlat::dialect::convert
