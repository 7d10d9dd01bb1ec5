#include "dialect/convert/TextureCalls.h"

#include <algorithm>
#include <array>
#include <utility>

#include "base/Error.h"
#include "dialect/convert/Coerce.h"

namespace xlat::dialect::convert {
namespace {

using ast::Expr;
using ty::SamplerKind;
using ty::ScalarKind;
using ty::Ty;
using Tag = Ty::Tag;

bool is_sampler(const T& value, SamplerKind kind) { return value.ty.is(Tag::Sampler) && value.ty.sampler == kind; }

// How many components name a place in the texture.
std::uint8_t coordinate_width(const T& texture) {
  const bool three = is_sampler(texture, SamplerKind::Sampler3D) || is_sampler(texture, SamplerKind::Sampler2DArray) ||
                     is_sampler(texture, SamplerKind::SamplerCube);
  return three ? 3 : 2;
}

bool is_one_of(std::string_view name, std::initializer_list<std::string_view> names) {
  return std::find(names.begin(), names.end(), name) != names.end();
}

// How many components the function's second argument has, or 0 when it takes the argument as it is.
std::uint8_t wanted_width(std::string_view name, const T& texture) {
  if (!is_one_of(name, {"texture", "textureLod", "textureGrad", "textureOffset", "textureGather"})) return 0;
  // A comparison has its reference behind the place, only `textureGather` has it as an argument of its own.
  const bool compares = is_sampler(texture, SamplerKind::Sampler2DShadow) && name != "textureGather";
  return static_cast<std::uint8_t>(coordinate_width(texture) + (compares ? 1 : 0));
}

Ty result_type(std::string_view name, const T& texture) {
  if (name == "textureSize") {
    const bool has_layers =
        is_sampler(texture, SamplerKind::Sampler3D) || is_sampler(texture, SamplerKind::Sampler2DArray);
    return Ty::Vector(ScalarKind::Int, has_layers ? 3 : 2);
  }
  if (name == "textureQueryLod") return Ty::Vector(ScalarKind::Float, 2);
  if (name == "textureQueryLevels") return Ty::Scalar(ScalarKind::Int);
  if (is_sampler(texture, SamplerKind::Sampler2DShadow) && name != "textureGather")
    return Ty::Scalar(ScalarKind::Float);
  return Ty::Vector(ScalarKind::Float, 4);
}

}  // namespace

T TextureCalls::texture_call(std::string_view name, std::vector<T> args, ast::Span at) {
  const T none;
  const T& texture = args.empty() ? none : args.front();
  const std::uint8_t width = wanted_width(name, texture);
  Ty result = result_type(name, texture);

  if (args.size() > 1 && width > 0) {
    const Ty& place = args[1].ty;
    if (is_sampler(texture, SamplerKind::Sampler3D) &&
        (place.is(Tag::Scalar) || (place.is(Tag::Vector) && place.width < 3)))
      state_.error(at, "a `sampler3D` is sampled with a 3-component coordinate");
    args[1].expr = coordinate(std::move(args[1]), width);
  }
  // The bias or the level of detail.
  if (args.size() > 2 && is_one_of(name, {"texture", "textureLod"}))
    args[2].expr = coerce(std::move(args[2]), Ty::Scalar(ScalarKind::Float));
  if (texture.ty.is(Tag::Sampler)) args.front().expr = std::move(args.front().expr).into_peeled();
  return {Expr::call(name, exprs_of(std::move(args)), at.start, at.end), std::move(result)};
}

T TextureCalls::texel_fetch_call(std::vector<T> args, ast::Span at) {
  error::expect(args.size() == 3, "three arguments");
  Expr texture = args[0].ty.is(Tag::Sampler) ? std::move(args[0].expr).into_peeled() : std::move(args[0].expr);
  Expr place = Expr::binary(lexer::Operator::Mul, Expr::paren(coordinate(std::move(args[1]), 2)),
                            Expr::paren(coordinate(std::move(args[2]), 2)));
  Expr texel = Expr::ctor("ivec2", ast::list(std::move(place)), at.start, at.end);
  return {Expr::call("texelFetch", ast::list(std::move(texture), std::move(texel), Expr::number("0", at.start, at.end)),
                     at.start, at.end),
          Ty::Vector(ScalarKind::Float, 4)};
}

Expr coordinate(T value, std::uint8_t width) { return narrow_to(std::move(value), width).expr; }

}  // namespace xlat::dialect::convert
