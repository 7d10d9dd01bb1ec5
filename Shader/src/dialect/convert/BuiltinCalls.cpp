#include "dialect/convert/BuiltinCalls.h"

#include <algorithm>
#include <string>
#include <utility>

#include "dialect/Builtins.h"
#include "dialect/convert/Converter.h"
#include "dialect/convert/ShapeArguments.h"

namespace xlat::dialect::convert {
namespace {

using ast::Expr;
namespace ExprKind = ast::ExprKind;
using builtins::Class;
using lexer::Operator;
using ty::ScalarKind;
using ty::Ty;
using Tag = Ty::Tag;

// The functions of the dialect that GLSL has under another name, by their number of arguments.
struct Renamed {
  std::string_view name;
  std::size_t arguments;
  std::string_view glsl_name;
  Class rule;
};
constexpr Renamed kRenamed[] = {
    {"ddx", 1, "dFdx", Class::OneFloating},
    {"frac", 1, "fract", Class::OneFloating},
    {"rsqrt", 1, "inversesqrt", Class::OneFloating},
    {"atan2", 2, "atan", Class::TwoAlike},
    {"lerp", 3, "mix", Class::Mix},
};
constexpr Renamed kTextureReads[] = {
    {"tex2D", 2, "texture", Class::Texture},
    {"tex2D", 3, "texture", Class::Texture},
    {"texture2D", 2, "texture", Class::Texture},
    {"texture2D", 3, "texture", Class::Texture},
    {"texSample2D", 2, "texture", Class::Texture},
    {"texSample3D", 2, "texture", Class::Texture},
    {"tex2DLod", 3, "textureLod", Class::Texture},
    {"texture2DLod", 3, "textureLod", Class::Texture},
    {"texSample2DLod", 3, "textureLod", Class::Texture},
};

// Macros of the dialect that construct a value of one type.
struct Cast {
  std::string_view name;
  std::string_view type;
};
constexpr Cast kCasts[] = {
    {"CAST2", "vec2"},  {"CAST3", "vec3"}, {"CAST4", "vec4"},   {"CASTU", "uint"},
    {"CASTF", "float"}, {"CASTI", "int"},  {"CAST4U", "uvec4"}, {"CAST3X3", "mat3"},
};

// The type with floats in it; anything that holds no numbers unchanged.
Ty float_shape_ty(const Ty& ty) { return ty.with_kind(ScalarKind::Float); }

T called(std::string_view glsl_name, std::vector<Expr> args, Ty ty, ast::Span at) {
  return {Expr::call(glsl_name, std::move(args), at.start, at.end), std::move(ty)};
}

T called(std::string_view glsl_name, T&& arg, Ty ty, ast::Span at) {
  return called(glsl_name, ast::list(std::move(arg.expr)), std::move(ty), at);
}

T shaped(std::string_view glsl_name, Class rule, std::vector<T> args, ast::Span at) {
  Shaped shaped = shape_args(rule, std::move(args));
  return called(glsl_name, exprs_of(std::move(shaped.args)), std::move(shaped.result), at);
}

// GLSL's `abs` and `sign` know no uint, and would make a float of it.
T unsigned_call(std::string_view name, T&& value, ast::Span at) {
  if (name == "abs") return std::move(value);
  const Ty ty = value.ty;
  return {ctor_expr(ty, ast::list(called(name, std::move(value), ty, at).expr), at), ty};
}

T ddy(T&& value, ast::Span at) {
  Ty ty = float_shape_ty(value.ty);
  // The dialect counts rows from the top, GLSL from the bottom.
  Expr flipped(ExprKind::Unary{Operator::Sub, Expr::paren(std::move(value.expr))}, at.start, at.end);
  return called("dFdy", ast::list(std::move(flipped)), std::move(ty), at);
}

T log10(T&& value, ast::Span at) {
  value = convert_kind(std::move(value), ScalarKind::Float);
  Ty ty = value.ty;
  Expr log2 = called("log2", std::move(value), {}, at).expr;
  Expr log10_of_2 = Expr::number("0.301029995663981", at.start, at.end);
  return {Expr::paren(Expr::binary(Operator::Mul, std::move(log2), std::move(log10_of_2))), std::move(ty)};
}

T saturate(T&& value, ast::Span at) {
  value = convert_kind(std::move(value), ScalarKind::Float);
  Ty ty = value.ty;
  return called(
      "clamp",
      ast::list(std::move(value.expr), Expr::number("0.0", at.start, at.end), Expr::number("1.0", at.start, at.end)),
      std::move(ty), at);
}

// Only a float has bits to look at as a number; other numbers are converted.
T as_integer(T&& value, ScalarKind kind, ast::Span at) {
  if (value.ty.is_numeric() && value.ty.kind != ScalarKind::Float) return convert_kind(std::move(value), kind);
  Ty ty = value.ty.is_numeric() ? value.ty.with_kind(kind) : Ty::Unknown();
  return called(kind == ScalarKind::Int ? "floatBitsToInt" : "floatBitsToUint", std::move(value), std::move(ty), at);
}

T as_float(T&& value, ast::Span at) {
  if (value.ty.is_float()) return std::move(value);
  if (value.ty.is_integer()) {
    Ty ty = float_shape_ty(value.ty);
    const bool is_signed = value.ty.kind == ScalarKind::Int;
    return called(is_signed ? "intBitsToFloat" : "uintBitsToFloat", std::move(value), std::move(ty), at);
  }
  Expr bits = ctor_expr(Ty::Scalar(ScalarKind::Uint), ast::list(std::move(value.expr)), at);
  return called("uintBitsToFloat", ast::list(std::move(bits)), Ty::Unknown(), at);
}

// GLSL's counts and positions are always ints.
T bit_count(std::string_view glsl_name, T&& value, ast::Span at) {
  const ScalarKind kind = glsl_name == "bitCount" ? ScalarKind::Uint : value.ty.kind;
  Ty ty = value.ty.is_numeric() ? value.ty.with_kind(kind) : Ty::Unknown();
  if (!ty.is_integer()) return called(glsl_name, std::move(value), Ty::Unknown(), at);
  T count = called(glsl_name, std::move(value), ty, at);
  if (kind == ScalarKind::Uint) count.expr = ctor_expr(ty, ast::list(std::move(count.expr)), at);
  return count;
}

// Whether an output argument means another element when a subscript of it changes.
bool has_moving_index(const State& state, const Expr& output) {
  if (const auto* paren = output.as<ExprKind::Paren>()) return has_moving_index(state, *paren->inner);
  if (const auto* member = output.as<ExprKind::Member>()) return has_moving_index(state, *member->base);
  const auto* index = output.as<ExprKind::Index>();
  return index && (!state.eval_const_int(*index->index) || has_moving_index(state, *index->base));
}

}  // namespace

T BuiltinCalls::builtin_call(std::string_view name, std::vector<T> args, ast::Span at) {
  const auto is = [&](std::string_view form, std::size_t arguments) {
    return args.size() == arguments && name == form;
  };
  for (const Renamed& form : kRenamed)
    if (is(form.name, form.arguments)) return shaped(form.glsl_name, form.rule, std::move(args), at);
  for (const Renamed& form : kTextureReads)
    if (is(form.name, form.arguments)) return c_.texture_calls.texture_call(form.glsl_name, std::move(args), at);
  for (const Cast& cast : kCasts)
    if (is(cast.name, 1)) return typed_ctor(*ty::builtin_type(cast.type), std::move(args), at);

  if (is("mul", 2)) return mul(std::move(args[0]), std::move(args[1]), at);
  if (is("fmod", 2)) return fmod(std::move(args), at);
  if (is("modf", 2)) return modf_call(std::move(args[0]), std::move(args[1]), at);
  if (is("ddy", 1)) return ddy(std::move(args[0]), at);
  if (is("log10", 1)) return log10(std::move(args[0]), at);
  if (is("saturate", 1)) return saturate(std::move(args[0]), at);
  if (is("clip", 1) && c_.state.settings.stage == request::StageKind::Fragment)
    return clip_call(std::move(args[0]), at);

  if (is("asint", 1)) return as_integer(std::move(args[0]), ScalarKind::Int, at);
  if (is("asuint", 1)) return as_integer(std::move(args[0]), ScalarKind::Uint, at);
  if (is("asfloat", 1)) return as_float(std::move(args[0]), at);
  if (is("countbits", 1)) return bit_count("bitCount", std::move(args[0]), at);
  if (is("firstbithigh", 1)) return bit_count("findMSB", std::move(args[0]), at);
  if (is("firstbitlow", 1)) return bit_count("findLSB", std::move(args[0]), at);

  if (is("texLoad2D", 3)) return c_.texture_calls.texel_fetch_call(std::move(args), at);
  if (is("texSample2DBackBuffer", 3)) {
    if (c_.state.settings.back_buffer_ms) return c_.texture_calls.texel_fetch_call(std::move(args), at);
    args.pop_back();
    return c_.texture_calls.texture_call("texture", std::move(args), at);
  }
  if (is("texSample2DCompare", 3)) return compare_call(std::move(args), at);
  if (is("MAKE_SAMPLER2D_ARGUMENT", 1) || is("MAKE_SAMPLER2D_COMPARE_ARGUMENT", 1)) return std::move(args[0]);

  return classed_call(name, std::move(args), at);
}

// GLSL's own functions, and whatever has no meaning here.
T BuiltinCalls::classed_call(std::string_view name, std::vector<T> args, ast::Span at) {
  const auto typed = [&](Ty ty) { return called(name, exprs_of(std::move(args)), std::move(ty), at); };
  const auto rule = builtins::class_of(name);
  if (!rule) return typed(Ty::Unknown());
  const Ty first = args.empty() ? Ty::Unknown() : args.front().ty;

  switch (*rule) {
    case Class::Measure:
      if (args.size() == 2 && first.is_numeric() && args[1].ty.is_numeric() && first != args[1].ty)
        args = shape_args(Class::TwoAlike, std::move(args)).args;
      return typed(Ty::Scalar(ScalarKind::Float));
    case Class::Cross:
      for (T& arg : args) arg = narrow_to(std::move(arg), 3);
      return typed(Ty::Vector(ScalarKind::Float, 3));
    case Class::MatrixFunction:
      if (name == "determinant") return typed(Ty::Scalar(ScalarKind::Float));
      return typed(first.is(Tag::Matrix) ? Ty::Matrix(first.rows, first.cols) : Ty::Unknown());
    case Class::Test: {
      const bool by_component = first.is(Tag::Vector) && (name == "isnan" || name == "isinf");
      return typed(by_component ? first.with_kind(ScalarKind::Bool) : Ty::Scalar(ScalarKind::Bool));
    }
    case Class::Texture:
      return c_.texture_calls.texture_call(name, std::move(args), at);
    case Class::AsWritten:
      return typed(name == "refract" || name == "faceforward" ? first : Ty::Unknown());
    case Class::OneSigned:
      if (args.size() == 1 && first.is_numeric() && first.kind == ScalarKind::Uint)
        return unsigned_call(name, std::move(args.front()), at);
      break;
    case Class::TwoAlike:
      if (name == "atan" && args.size() == 1) return shaped(name, Class::OneFloating, std::move(args), at);
      break;
    default:
      break;
  }
  return shaped(name, *rule, std::move(args), at);
}

// The dialect's matrices are the transposed ones of GLSL, so the factors change places.
T BuiltinCalls::mul(T&& a, T&& b, ast::Span at) {
  if (a.ty.is_vector(ScalarKind::Float) && a.ty == b.ty)
    return called("dot", ast::list(std::move(a.expr), std::move(b.expr)), Ty::Scalar(ScalarKind::Float), at);

  // Matrices hold floats.
  if (a.ty.is(Tag::Matrix) && b.ty.is(Tag::Vector)) b = convert_kind(std::move(b), ScalarKind::Float);
  if (b.ty.is(Tag::Matrix) && a.ty.is(Tag::Vector)) a = convert_kind(std::move(a), ScalarKind::Float);
  const bool takes_scalar = a.ty.is(Tag::Scalar) || b.ty.is(Tag::Scalar);
  if (a.ty.is_numeric() && b.ty.is_numeric() && takes_scalar)
    return c_.operators.binary_typed(Operator::Mul, std::move(b), std::move(a), at);

  Ty ty = product_type(b.ty, a.ty);
  return {Expr(ExprKind::Binary{std::move(b.expr), Operator::Mul, std::move(a.expr)}, at.start, at.end), std::move(ty)};
}

T BuiltinCalls::fmod(std::vector<T> args, ast::Span at) {
  Shaped shaped = shape_args(Class::TwoAlike, std::move(args));
  if (!shaped.result.is(Tag::Unknown))
    return c_.operators.float_remainder(std::move(shaped.args[0]), std::move(shaped.args[1]), at);

  for (const std::uint8_t width : {1, 2, 3, 4}) c_.state.helpers.need(HelperKind::Remainder{width});
  return called(c_.state.names.prefix() + "fmod", exprs_of(std::move(shaped.args)), Ty::Unknown(), at);
}

T BuiltinCalls::modf_call(T&& input, T&& output, ast::Span at) {
  State& state = c_.state;
  if (const std::string* root = root_ident(output.expr)) state.note_emitted_write(*root);

  const Ty value = float_shape_ty(output.ty);
  if (!value.is_numeric() && !value.is(Tag::Matrix)) {
    state.error(at, "modf requires a scalar, vector or matrix output argument");
    return called("modf", ast::list(std::move(input.expr), std::move(output.expr)), Ty::Unknown(), at);
  }
  if (!input.ty.is(Tag::Scalar) && !input.ty.is(Tag::Unknown) && float_shape_ty(input.ty) != value)
    state.error(at, "modf input and output shapes do not match");

  const HelperKind::Modf helper = value.is(Tag::Matrix)
                                      ? HelperKind::Modf{value.cols, value.rows, ScalarKind::Float}
                                      : HelperKind::Modf{0, std::max<std::uint8_t>(value.width, 1), output.ty.kind};
  state.helpers.need(helper);
  Expr whole_and_part = coerce(std::move(input), value);

  // The input is evaluated before the subscripts of the output, and those once.
  std::vector<Expr> sequence;
  if (has_moving_index(state, output.expr)) {
    Expr temporary = c_.temporaries.call_temporary(value, at);
    sequence.push_back(assignment(Expr(temporary), std::move(whole_and_part), at));
    whole_and_part = std::move(temporary);
    c_.temporaries.capture_output_indices(output.expr, sequence);
  }
  T call = called(helper.name(state.names.prefix()), ast::list(std::move(whole_and_part), std::move(output.expr)),
                  value, at);
  if (sequence.empty()) return call;
  sequence.push_back(std::move(call.expr));
  return {Expr(ExprKind::Comma{std::move(sequence)}, at.start, at.end), value};
}

T BuiltinCalls::clip_call(T&& value, ast::Span at) {
  value = convert_kind(std::move(value), ScalarKind::Float);
  if (value.ty.is_numeric()) {
    c_.state.helpers.need(HelperKind::Clip{std::max<std::uint8_t>(value.ty.width, 1)});
  } else {
    for (const std::uint8_t width : {1, 2, 3, 4}) c_.state.helpers.need(HelperKind::Clip{width});
  }
  return called(c_.state.names.prefix() + "clip", std::move(value), Ty::Void(), at);
}

// The reference value goes behind the coordinate. A shadow map has one level only.
T BuiltinCalls::compare_call(std::vector<T> args, ast::Span at) {
  Expr texture = args[0].ty.is(Tag::Sampler) ? std::move(args[0].expr).into_peeled() : std::move(args[0].expr);
  const Ty number = Ty::Scalar(ScalarKind::Float);
  std::vector<Expr> place = ast::list(coordinate(std::move(args[1]), 2), coerce(std::move(args[2]), number));
  return called("textureLod",
                ast::list(std::move(texture), ctor_expr(Ty::Vector(ScalarKind::Float, 3), std::move(place), at),
                          Expr::number("0.0", at.start, at.end)),
                number, at);
}

}  // namespace xlat::dialect::convert
