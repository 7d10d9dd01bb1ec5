#include "dialect/convert/Expressions.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "dialect/Builtins.h"
#include "dialect/convert/Converter.h"
#include "source/Characters.h"

namespace xlat::dialect::convert {
namespace {

using ast::Expr;
namespace ExprKind = ast::ExprKind;
using lexer::Operator;
using ty::ScalarKind;
using ty::Ty;
using Tag = Ty::Tag;

// Writes a literal as GLSL does, and returns its type. The dialect also takes `1f`, `1.0L` and `5ul`.
Ty number(std::string& text) {
  if (std::ranges::all_of(text, [](char c) { return characters::is_digit(c) || c == '.'; }))
    return Ty::Scalar(text.find('.') == text.npos ? ScalarKind::Int : ScalarKind::Float);

  const bool hexadecimal = text.starts_with("0x") || text.starts_with("0X");
  const std::size_t last_digit = text.find_last_not_of(hexadecimal ? "uUlL" : "fFuUlL");
  const std::string_view digits = std::string_view(text).substr(0, last_digit + 1);
  const std::string_view suffix = std::string_view(text).substr(last_digit + 1);

  const bool pointed = !hexadecimal && digits.find_first_of(".eE") != digits.npos;
  const bool real = pointed || suffix.find_first_of("fF") != suffix.npos;
  const bool is_unsigned = !real && suffix.find_first_of("uU") != suffix.npos;

  const std::string_view accepted = pointed ? "fF" : is_unsigned ? "uU" : "";
  if (suffix.size() > 1 || accepted.find(suffix) == accepted.npos)
    text = std::string(digits) + (is_unsigned ? "u" : real && !pointed ? ".0" : "");
  return Ty::Scalar(real ? ScalarKind::Float : is_unsigned ? ScalarKind::Uint : ScalarKind::Int);
}

// The operator without its `=`, for the assignments that may have to be written out.
std::optional<Operator> operation_of(Operator assignment) {
  switch (assignment) {
    case Operator::AddAssign:
      return Operator::Add;
    case Operator::SubAssign:
      return Operator::Sub;
    case Operator::MulAssign:
      return Operator::Mul;
    case Operator::DivAssign:
      return Operator::Div;
    case Operator::ModAssign:
      return Operator::Mod;
    case Operator::AndAssign:
      return Operator::BitAnd;
    case Operator::OrAssign:
      return Operator::BitOr;
    case Operator::XorAssign:
      return Operator::BitXor;
    default:
      return std::nullopt;
  }
}

// The kind of number in which `target op value` must be computed, when GLSL lacks the operation for the target's own or
// would convert the value first: an int times a half is not an int times zero.
std::optional<ScalarKind> computed_kind(Operator operation, const Ty& target, const Ty& value) {
  if (operation.precedence() != lexer::Precedence::Additive &&
      operation.precedence() != lexer::Precedence::Multiplicative)
    return target.kind == ScalarKind::Bool ? std::optional(ScalarKind::Int) : std::nullopt;  // of bits
  const bool is_real = target.is_integer() ? value.is_float() : target.is_float() && operation == Operator::Mod;
  return is_real ? std::optional(ScalarKind::Float) : std::nullopt;
}

}  // namespace

Ty Expressions::convert(Expr& expr, const Ty* expected) {
  const ast::Span at = {expr.start, expr.end};
  return std::visit(ast::Overloaded{
                        [](ExprKind::Number& literal) { return number(literal.text); },
                        [](ExprKind::Bool&) { return Ty::Scalar(ScalarKind::Bool); },
                        [&](ExprKind::Ident& ident) { return this->ident(ident.text); },
                        [&](ExprKind::Paren& paren) { return convert(*paren.inner, expected); },
                        [&](ExprKind::Unary& unary) {
                          return put(c_.operators.unary(unary.op, std::move(*unary.operand), at), expr);
                        },
                        [&](ExprKind::Postfix& postfix) { return this->postfix(postfix); },
                        [&](ExprKind::Binary&) { return c_.operators.binary(expr, expected); },
                        [&](ExprKind::Assign& assign) { return this->assign(expr, assign); },
                        [&](ExprKind::Ternary& ternary) { return conditional(ternary); },
                        [&](ExprKind::Comma& comma) {
                          Ty last;
                          for (Expr& element : comma.elements) last = convert(element);
                          return last;
                        },
                        [&](ExprKind::Call& call) { return this->call(expr, call); },
                        [&](ExprKind::Index& index) { return this->index(index); },
                        [&](ExprKind::Member& member) { return this->member(expr, member); },
                        [&](ExprKind::MethodCall& call) { return method_call(call); },
                        [&](ExprKind::InitList& list) {
                          for (Expr& element : list.elements) convert(element);
                          return Ty::Unknown();
                        },
                        [](ExprKind::Raw&) { return Ty::Unknown(); },
                    },
                    expr.kind);
}

T Expressions::expr(Expr&& expr) {
  Ty ty = convert(expr);
  return {std::move(expr), std::move(ty)};
}

std::vector<T> Expressions::all(std::vector<Expr> exprs) {
  std::vector<T> converted;
  converted.reserve(exprs.size());
  for (Expr& each : exprs) {
    Ty ty = convert(each);
    converted.emplace_back(std::move(each), std::move(ty));
  }
  return converted;
}

Ty Expressions::ident(std::string& name) {
  if (const Var* var = c_.state.scopes.find(name)) {
    if (name != var->emit) name = var->emit;
    return var->ty;
  }
  if (name == "gl_VertexID") name = "gl_VertexIndex";
  if (name == "gl_InstanceID") name = "gl_InstanceIndex";
  if (auto type = builtins::builtin_variable(name)) return *std::move(type);
  // It may be a uniform of the other stage, which prints the name in the same way.
  name = c_.state.names.emit_name(name);
  return Ty::Unknown();
}

Ty Expressions::postfix(ExprKind::Postfix& postfix) {
  if (const std::string* root = root_ident(*postfix.operand)) c_.state.note_write(*root);
  return convert(*postfix.operand);
}

Ty Expressions::member(Expr& expr, ExprKind::Member& member) {
  Ty base = convert(*member.base);
  if (base.is(Tag::Vector)) return swizzle_type(base.kind, base.width, member.name).value_or(Ty::Unknown());
  if (base.is(Tag::Struct)) {
    const StructInfo::Field* field = c_.state.structs[base.index].member(member.name);
    if (!field) return Ty::Unknown();
    member.name = field->emit;
    return field->ty;
  }
  if (!base.is(Tag::Scalar)) return Ty::Unknown();

  // GLSL has no swizzles on scalars.
  const auto swizzled = swizzle_type(base.kind, 1, member.name);
  if (!swizzled) return Ty::Unknown();
  T scalar = {std::move(*member.base), std::move(base)};
  expr = swizzled->is(Tag::Vector) ? broadcast(std::move(scalar), swizzled->width).expr : std::move(scalar.expr);
  return *swizzled;
}

Ty Expressions::index(ExprKind::Index& index) {
  const Ty base = convert(*index.base);
  const Ty subscript = convert(*index.index);
  if (subscript.is(Tag::Scalar) && !subscript.is_integer())
    *index.index = scalar_convert(std::move(*index.index), subscript.kind, ScalarKind::Int);

  if (base.is(Tag::Array)) return *base.element;
  if (base.is(Tag::Matrix)) return Ty::Vector(ScalarKind::Float, base.rows);
  if (base.is(Tag::Vector)) return Ty::Scalar(base.kind);
  return Ty::Unknown();
}

Ty Expressions::method_call(ExprKind::MethodCall& call) {
  convert(*call.receiver);
  for (Expr& arg : call.args) convert(arg);
  return call.name == "length" ? Ty::Scalar(ScalarKind::Int) : Ty::Unknown();
}

Ty Expressions::conditional(ExprKind::Ternary& ternary) {
  Ty cond = convert(*ternary.cond);
  if (!cond.is_scalar(ScalarKind::Bool)) *ternary.cond = cond_of({std::move(*ternary.cond), std::move(cond)});

  Ty then_ty = convert(*ternary.then);
  Ty otherwise_ty = convert(*ternary.otherwise);
  if (then_ty == otherwise_ty) return then_ty;
  if (!then_ty.is_numeric() || !otherwise_ty.is_numeric()) return Ty::Unknown();

  // A bool has the lowest kind, so a number beside it decides.
  const ScalarKind kind = std::max(then_ty.kind, otherwise_ty.kind);
  T then = convert_kind({std::move(*ternary.then), std::move(then_ty)}, kind);
  T otherwise = convert_kind({std::move(*ternary.otherwise), std::move(otherwise_ty)}, kind);
  if (then.ty.is(Tag::Vector) && otherwise.ty.is(Tag::Vector)) {
    const std::uint8_t width = std::min(then.ty.width, otherwise.ty.width);
    then = narrow_to(std::move(then), width);
    otherwise = narrow_to(std::move(otherwise), width);
  } else if (const std::uint8_t width = std::max(then.ty.width, otherwise.ty.width); width > 1) {
    then = broadcast(std::move(then), width);
    otherwise = broadcast(std::move(otherwise), width);
  }
  *ternary.then = std::move(then.expr);
  *ternary.otherwise = std::move(otherwise.expr);
  return then.ty;
}

Ty Expressions::assign(Expr& expr, ExprKind::Assign& assign) {
  if (const std::string* root = root_ident(*assign.target)) c_.state.note_write(*root);
  Ty target = convert(*assign.target);
  Ty value = convert(*assign.value, assign.op == Operator::Assign ? &target : nullptr);

  if (assign.op == Operator::Assign) {
    if (value != target) *assign.value = coerce({std::move(*assign.value), std::move(value)}, target);
    return target;
  }
  if (!target.is_numeric() || !value.is_numeric()) return target;

  // What is no variable stays for the GLSL compiler to refuse: written twice, assignments in it would double per level.
  const auto operation = root_ident(*assign.target) ? operation_of(assign.op) : std::nullopt;
  if (const auto kind = operation ? computed_kind(*operation, target, value) : std::nullopt) {
    return put(assign_computed(*operation, *kind, {std::move(*assign.target), target},
                               {std::move(*assign.value), std::move(value)}, {expr.start, expr.end}),
               expr);
  }
  if (value != target) {
    *assign.value = compound_value(assign.op, target, {std::move(*assign.value), std::move(value)}).expr;
  }
  return target;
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
      return target.is_integer() && value.ty.kind != ScalarKind::Float ? convert_kind(std::move(value), target.kind)
                                                                       : std::move(value);
    default:
      return value;
  }

  value = narrow_to(std::move(value), std::max<std::uint8_t>(target.width, 1));
  if (target.kind != ScalarKind::Bool && value.ty.is_scalar(ScalarKind::Bool))
    value = convert_kind(std::move(value), target.kind);
  // GLSL widens a scalar to float itself, and has no arithmetic between integers and vectors of bools to begin with.
  const bool converts = target.kind == ScalarKind::Float ? value.ty.is(Tag::Vector)
                                                         : target.is_integer() && value.ty.kind != ScalarKind::Bool;
  return converts ? convert_kind(std::move(value), target.kind) : std::move(value);
}

// `target op= value` as `target = target op value`, computed in numbers of this kind.
T Expressions::assign_computed(Operator op, ScalarKind kind, T&& target, T&& value, ast::Span at) {
  value = narrow_to(std::move(value), std::max<std::uint8_t>(target.ty.width, 1));

  // The target is written twice, but must be evaluated once.
  std::vector<Expr> sequence;
  if (target.expr.has_effects()) c_.temporaries.capture_output_indices(target.expr, sequence);

  T operand = convert_kind({Expr(target.expr), target.ty}, kind);
  T computed = c_.operators.binary_typed(op, std::move(operand), std::move(value), at);
  Expr assigned = assignment(std::move(target.expr), coerce(std::move(computed), target.ty), at);
  if (sequence.empty()) return {std::move(assigned), std::move(target.ty)};
  sequence.push_back(std::move(assigned));
  return {Expr(ExprKind::Comma{std::move(sequence)}, at.start, at.end), std::move(target.ty)};
}

Ty Expressions::call(Expr& expr, ExprKind::Call& call) {
  const ast::Span at = {expr.start, expr.end};
  return std::visit(
      ast::Overloaded{
          [&](ast::Callee::Name& name) { return put(c_.calls.named_call(name.text, std::move(call.args), at), expr); },
          [&](ast::Callee::Ctor& ctor) { return ctor_call(ctor.type, call.args, at); },
          [&](ast::Callee::Cast& cast) { return put(this->cast(cast.type, std::move(call.args), at), expr); },
      },
      call.callee.kind);
}

Ty Expressions::ctor_call(ast::TypeRef& type, std::vector<Expr>& args, ast::Span at) {
  c_.state.check_type(type, at);
  Ty ty = c_.state.resolve_type(type);
  const auto element = element_kind(ty);

  std::size_t components = 0;
  bool counted = ty.is_vector(ScalarKind::Float) && !c_.state.settings.accept_glsl;
  for (Expr& arg : args) {
    Ty from = convert(arg);
    counted = counted && from.is_numeric();
    components += std::max<std::size_t>(from.width, 1);
    if (ty.is(Tag::Array)) {
      arg = coerce({std::move(arg), std::move(from)}, *ty.element);
    } else if (from.is_scalar(ScalarKind::Bool)) {
      arg = std::move(constructor_args(element, ast::list(T{std::move(arg), std::move(from)})).front());
    }
  }
  if (counted) check_component_count(type, ty.width, components, at);

  c_.statements.convert_dims(type.dims);
  emit_type_alias(type);
  return ty;
}

// The dialect broadcasts and truncates with casts only; its constructors want every component.
void Expressions::check_component_count(const ast::TypeRef& type, std::size_t wanted, std::size_t count, ast::Span at) {
  if (count == wanted) return;
  c_.state.error(at, "`" + std::string(type.word()) + "` requires " + std::to_string(wanted) +
                         " numeric components, got " + std::to_string(count) +
                         "; use an explicit cast for broadcast or truncation");
}

T Expressions::cast(const ast::TypeRef& type, std::vector<Expr> arg_exprs, ast::Span at) {
  c_.state.check_type(type, at);
  const Ty ty = c_.state.resolve_type(type);
  std::vector<T> args = all(std::move(arg_exprs));
  if (ty.glsl_name()) return typed_ctor(ty, std::move(args), at);

  c_.state.unsupported(at, type.word(), "only scalars, vectors and matrices can be the target of a cast");
  return {args.empty() ? Expr() : std::move(args.front().expr), Ty::Unknown()};
}

}  // namespace xlat::dialect::convert
