#include "dialect/convert/Expressions.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "dialect/Builtins.h"
#include "dialect/convert/Converter.h"

namespace xlat::dialect::convert {
namespace {

using ast::Expr;
namespace ExprKind = ast::ExprKind;
using lexer::Operator;
using ty::ScalarKind;
using ty::Ty;
using Tag = Ty::Tag;

bool is_numeric(const Ty& ty) { return ty.is(Tag::Scalar) || ty.is(Tag::Vector); }
bool is_integer(ScalarKind kind) { return kind == ScalarKind::Int || kind == ScalarKind::Uint; }

// A literal as GLSL writes it, with its type. The dialect also takes `1f`, `1.0L` and `5ul`.
T number(std::string text, ast::Span at) {
  const bool hexadecimal = text.starts_with("0x") || text.starts_with("0X");
  const std::size_t last_digit = text.find_last_not_of(hexadecimal ? "uUlL" : "fFuUlL");
  const std::string_view digits = std::string_view(text).substr(0, last_digit + 1);
  const std::string_view suffix = std::string_view(text).substr(last_digit + 1);

  const bool pointed = !hexadecimal && digits.find_first_of(".eE") != digits.npos;
  const bool real = pointed || suffix.find_first_of("fF") != suffix.npos;
  const bool is_unsigned = !real && suffix.find_first_of("uU") != suffix.npos;
  const ScalarKind kind = real ? ScalarKind::Float : is_unsigned ? ScalarKind::Uint : ScalarKind::Int;

  const std::string_view accepted = pointed ? "fF" : is_unsigned ? "uU" : "";
  if (suffix.size() > 1 || accepted.find(suffix) == accepted.npos)
    text = std::string(digits) + (is_unsigned ? "u" : real && !pointed ? ".0" : "");
  return {Expr(ExprKind::Number{std::move(text)}, at.start, at.end), Ty::Scalar(kind)};
}

std::optional<Operator> operation_of(Operator assignment) {
  switch (assignment) {
    case Operator::MulAssign:
      return Operator::Mul;
    case Operator::DivAssign:
      return Operator::Div;
    case Operator::ModAssign:
      return Operator::Mod;
    default:
      return std::nullopt;
  }
}

}  // namespace

T Expressions::expr_target(Expr&& expr, const Ty* expected) {
  const ast::Span at = {expr.start, expr.end};
  const auto untyped = [&](auto kind) { return T{Expr(std::move(kind), at.start, at.end), Ty::Unknown()}; };
  return std::visit(
      ast::Overloaded{
          [&](ExprKind::Number& literal) { return number(std::move(literal.text), at); },
          [&](ExprKind::Bool&) {
            return T{std::move(expr), Ty::Scalar(ScalarKind::Bool)};
          },
          [&](ExprKind::Ident& ident) { return this->ident(std::move(ident.text), at); },
          [&](ExprKind::Paren& paren) {
            T inner = expr_target(std::move(*paren.inner), expected);
            return T{Expr(ExprKind::Paren{std::move(inner.expr)}, at.start, at.end), std::move(inner.ty)};
          },
          [&](ExprKind::Unary& unary) { return c_.operators.unary(unary.op, std::move(*unary.operand), at); },
          [&](ExprKind::Postfix& postfix) { return this->postfix(postfix.op, std::move(*postfix.operand), at); },
          [&](ExprKind::Binary& binary) {
            return c_.operators.binary(binary.op, std::move(*binary.lhs), std::move(*binary.rhs), at, expected);
          },
          [&](ExprKind::Assign& assign) {
            return this->assign(assign.op, std::move(*assign.target), std::move(*assign.value), at);
          },
          [&](ExprKind::Ternary& ternary) {
            return conditional(std::move(*ternary.cond), std::move(*ternary.then), std::move(*ternary.otherwise), at);
          },
          [&](ExprKind::Comma& comma) {
            std::vector<T> elements = all(std::move(comma.elements));
            Ty last = elements.empty() ? Ty::Unknown() : elements.back().ty;
            return T{Expr(ExprKind::Comma{exprs_of(std::move(elements))}, at.start, at.end), std::move(last)};
          },
          [&](ExprKind::Call& call) { return this->call(std::move(call), at); },
          [&](ExprKind::Index& index) { return this->index(std::move(*index.base), std::move(*index.index), at); },
          [&](ExprKind::Member& member) { return this->member(std::move(*member.base), std::move(member.name), at); },
          [&](ExprKind::MethodCall& call) { return method_call(std::move(call), at); },
          [&](ExprKind::InitList& list) {
            return untyped(ExprKind::InitList{exprs_of(all(std::move(list.elements)))});
          },
          [&](ExprKind::Raw& raw) { return untyped(std::move(raw)); },
      },
      expr.kind);
}

std::vector<T> Expressions::all(std::vector<Expr> exprs) {
  std::vector<T> converted;
  converted.reserve(exprs.size());
  for (Expr& each : exprs) converted.push_back(expr(std::move(each)));
  return converted;
}

T Expressions::ident(std::string name, ast::Span at) {
  if (const Var* var = c_.state.scopes.find(name)) return {Expr::ident(var->emit, at.start, at.end), var->ty};

  if (name == "gl_VertexID") name = "gl_VertexIndex";
  if (name == "gl_InstanceID") name = "gl_InstanceIndex";
  Ty ty = builtins::builtin_variable(name).value_or(Ty::Unknown());
  return {Expr(ExprKind::Ident{std::move(name)}, at.start, at.end), std::move(ty)};
}

T Expressions::postfix(Operator op, Expr&& operand, ast::Span at) {
  if (const std::string* root = root_ident(operand)) c_.state.note_write(*root);
  T value = expr(std::move(operand));
  return {Expr(ExprKind::Postfix{std::move(value.expr), op}, at.start, at.end), std::move(value.ty)};
}

T Expressions::member(Expr&& base_expr, std::string name, ast::Span at) {
  T base = expr(std::move(base_expr));
  const Ty& from = base.ty;
  const auto access = [&](Ty ty) {
    return T{Expr(ExprKind::Member{std::move(base.expr), std::move(name)}, at.start, at.end), std::move(ty)};
  };

  if (from.is(Tag::Scalar)) {
    const auto swizzled = swizzle_type(from.kind, 1, name);
    if (!swizzled) return access(Ty::Unknown());
    return swizzled->is(Tag::Vector) ? broadcast(std::move(base), swizzled->width) : std::move(base);
  }
  if (from.is(Tag::Vector)) return access(swizzle_type(from.kind, from.width, name).value_or(Ty::Unknown()));
  if (from.is(Tag::Struct)) {
    if (const StructInfo::Field* field = c_.state.structs[from.index].member(name)) {
      name = field->emit;
      return access(field->ty);
    }
  }
  return access(Ty::Unknown());
}

T Expressions::index(Expr&& base_expr, Expr&& index_expr, ast::Span at) {
  T base = expr(std::move(base_expr));
  T index = expr(std::move(index_expr));
  if (index.ty.is(Tag::Scalar) && !is_integer(index.ty.kind))
    index.expr = scalar_convert(std::move(index.expr), index.ty.kind, ScalarKind::Int);

  Ty element;
  if (base.ty.is(Tag::Array)) element = *base.ty.element;
  if (base.ty.is(Tag::Matrix)) element = Ty::Vector(ScalarKind::Float, base.ty.rows);
  if (base.ty.is(Tag::Vector)) element = Ty::Scalar(base.ty.kind);
  return {Expr(ExprKind::Index{std::move(base.expr), std::move(index.expr)}, at.start, at.end), std::move(element)};
}

T Expressions::method_call(ExprKind::MethodCall call, ast::Span at) {
  Ty ty = call.name == "length" ? Ty::Scalar(ScalarKind::Int) : Ty::Unknown();
  Expr receiver = expr(std::move(*call.receiver)).expr;
  std::vector<Expr> args = exprs_of(all(std::move(call.args)));
  return {Expr(ExprKind::MethodCall{std::move(receiver), std::move(call.name), std::move(args)}, at.start, at.end),
          std::move(ty)};
}

T Expressions::call(ExprKind::Call call, ast::Span at) {
  return std::visit(
      ast::Overloaded{
          [&](ast::Callee::Name& name) { return c_.calls.named_call(name.text, std::move(call.args), at); },
          [&](ast::Callee::Ctor& ctor) { return ctor_call(std::move(ctor.type), std::move(call.args), at); },
          [&](ast::Callee::Cast& cast) { return this->cast(cast.type, std::move(call.args), at); },
      },
      call.callee.node);
}

T Expressions::ctor_call(ast::TypeRef type, std::vector<Expr> arg_exprs, ast::Span at) {
  c_.state.check_type(type, at);
  Ty ty = c_.state.resolve_type(type);
  std::vector<T> args = all(std::move(arg_exprs));
  if (!c_.state.settings.accept_glsl) check_component_count(type, ty, args, at);

  std::vector<Expr> exprs;
  if (ty.is(Tag::Array)) {
    for (T& arg : args) exprs.push_back(coerce(std::move(arg), *ty.element));
  } else {
    exprs = constructor_args(element_kind(ty), std::move(args));
  }
  c_.statements.convert_dims(type.dims);
  emit_type_alias(type);
  return {Expr(ExprKind::Call{{ast::Callee::Ctor{std::move(type)}}, std::move(exprs)}, at.start, at.end),
          std::move(ty)};
}

// The dialect broadcasts and truncates with casts only; its constructors want every component.
void Expressions::check_component_count(const ast::TypeRef& type, const Ty& ty, const std::vector<T>& args,
                                        ast::Span at) {
  if (!ty.is_vector(ScalarKind::Float)) return;
  std::size_t count = 0;
  for (const T& arg : args) {
    if (!is_numeric(arg.ty)) return;
    count += arg.ty.is(Tag::Vector) ? arg.ty.width : 1;
  }
  if (count == ty.width) return;
  c_.state.error(at, "`" + type.word() + "` requires " + std::to_string(ty.width) + " numeric components, got " +
                         std::to_string(count) + "; use an explicit cast for broadcast or truncation");
}

T Expressions::cast(const ast::TypeRef& type, std::vector<Expr> arg_exprs, ast::Span at) {
  c_.state.check_type(type, at);
  const Ty ty = c_.state.resolve_type(type);
  std::vector<T> args = all(std::move(arg_exprs));
  if (ty.glsl_name()) return typed_ctor(ty, std::move(args), at);

  c_.state.unsupported(at, type.word(), "only scalars, vectors and matrices can be the target of a cast");
  return {args.empty() ? Expr() : std::move(args.front().expr), Ty::Unknown()};
}

T Expressions::assign(Operator op, Expr&& target_expr, Expr&& value_expr, ast::Span at) {
  if (const std::string* root = root_ident(target_expr)) c_.state.note_write(*root);
  T target = expr(std::move(target_expr));

  if (op == Operator::Assign) {
    Expr value = coerce(expr_target(std::move(value_expr), &target.ty), target.ty);
    return {assignment(std::move(target.expr), std::move(value), at), std::move(target.ty)};
  }

  T value = expr(std::move(value_expr));
  if (is_numeric(target.ty) && is_numeric(value.ty)) {
    const bool in_floats = op == Operator::ModAssign
                               ? target.ty.kind == ScalarKind::Float
                               : (op == Operator::MulAssign || op == Operator::DivAssign) &&
                                     is_integer(target.ty.kind) && value.ty.kind == ScalarKind::Float;
    if (in_floats) return assign_computed(*operation_of(op), std::move(target), std::move(value), at);
    value = compound_value(op, target.ty, std::move(value));
  }
  return {Expr(ExprKind::Assign{std::move(target.expr), op, std::move(value.expr)}, at.start, at.end),
          std::move(target.ty)};
}

// The value of a compound assignment as GLSL wants it beside a target of this type.
T Expressions::compound_value(Operator op, const Ty& target, T&& value) {
  switch (op) {
    case Operator::AddAssign:
    case Operator::SubAssign:
    case Operator::MulAssign:
    case Operator::DivAssign:
    case Operator::ModAssign:
      break;
    case Operator::AndAssign:
    case Operator::OrAssign:
    case Operator::XorAssign:
      // GLSL would compute an int and a uint as uints, and then refuse the int target.
      return is_integer(target.kind) && is_integer(value.ty.kind) ? convert_kind(std::move(value), target.kind)
                                                                  : std::move(value);
    default:
      return value;
  }

  if (target.kind != ScalarKind::Bool && value.ty.is_scalar(ScalarKind::Bool))
    value = convert_kind(std::move(value), target.kind);
  value = narrow_to(std::move(value), std::max<std::uint8_t>(target.width, 1));
  // GLSL widens a scalar to float itself, and has no arithmetic between integers and vectors of bools to begin with.
  const bool converts = target.kind == ScalarKind::Float ? value.ty.is(Tag::Vector)
                                                         : is_integer(target.kind) && value.ty.kind != ScalarKind::Bool;
  return converts ? convert_kind(std::move(value), target.kind) : std::move(value);
}

// `target op= value` as `target = target op value`, for an operation that GLSL lacks, or has only in another type.
T Expressions::assign_computed(Operator op, T&& target, T&& value, ast::Span at) {
  value = narrow_to(std::move(value), std::max<std::uint8_t>(target.ty.width, 1));

  // The target is written twice, but must be evaluated once.
  std::vector<Expr> sequence;
  if (target.expr.has_effects()) c_.temporaries.capture_output_indices(target.expr, sequence);

  T operand = convert_kind({Expr(target.expr), target.ty}, ScalarKind::Float);
  T computed = c_.operators.binary_typed(op, std::move(operand), std::move(value), at);
  Expr assigned = assignment(std::move(target.expr), coerce(std::move(computed), target.ty), at);
  if (sequence.empty()) return {std::move(assigned), std::move(target.ty)};
  sequence.push_back(std::move(assigned));
  return {Expr(ExprKind::Comma{std::move(sequence)}, at.start, at.end), std::move(target.ty)};
}

T Expressions::conditional(Expr&& cond_expr, Expr&& then_expr, Expr&& otherwise_expr, ast::Span at) {
  Expr cond = cond_of(expr(std::move(cond_expr)));
  T then = expr(std::move(then_expr));
  T otherwise = expr(std::move(otherwise_expr));

  Ty ty;
  if (then.ty == otherwise.ty) {
    ty = then.ty;
  } else if (is_numeric(then.ty) && is_numeric(otherwise.ty)) {
    // A bool has the lowest kind, so a number beside it decides.
    const ScalarKind kind = std::max(then.ty.kind, otherwise.ty.kind);
    then = convert_kind(std::move(then), kind);
    otherwise = convert_kind(std::move(otherwise), kind);
    if (then.ty.is(Tag::Vector) && otherwise.ty.is(Tag::Vector)) {
      const std::uint8_t width = std::min(then.ty.width, otherwise.ty.width);
      then = narrow_to(std::move(then), width);
      otherwise = narrow_to(std::move(otherwise), width);
    } else if (const std::uint8_t width = std::max(then.ty.width, otherwise.ty.width); width > 1) {
      then = broadcast(std::move(then), width);
      otherwise = broadcast(std::move(otherwise), width);
    }
    ty = then.ty;
  }
  return {Expr(ExprKind::Ternary{std::move(cond), std::move(then.expr), std::move(otherwise.expr)}, at.start, at.end),
          std::move(ty)};
}

}  // namespace xlat::dialect::convert
