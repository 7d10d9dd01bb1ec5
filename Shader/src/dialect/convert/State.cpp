#include "dialect/convert/State.h"

#include <algorithm>
#include <limits>

#include "dialect/convert/Coerce.h"

namespace xlat::dialect::convert {
namespace {

using ast::Expr;
namespace ExprKind = ast::ExprKind;
using lexer::Operator;
using ty::Ty;

// Nobody reads more, and each error is later shown with lines of the source: a text full of them must end as well.
constexpr std::size_t kMostErrors = 100;

// Each dimension nests the type once more.
constexpr std::size_t kMostDimensions = 16;

std::optional<std::int64_t> unary_value(Operator op, std::int64_t value) {
  if (op == Operator::Add) return value;
  if (op == Operator::Sub && value != std::numeric_limits<std::int64_t>::min()) return -value;
  return std::nullopt;
}

std::optional<std::int64_t> binary_value(Operator op, std::int64_t l, std::int64_t r) {
  std::int64_t result = 0;
  switch (op) {
    case Operator::Add:
      return __builtin_add_overflow(l, r, &result) ? std::nullopt : std::optional(result);
    case Operator::Sub:
      return __builtin_sub_overflow(l, r, &result) ? std::nullopt : std::optional(result);
    case Operator::Mul:
      return __builtin_mul_overflow(l, r, &result) ? std::nullopt : std::optional(result);
    case Operator::Div:
    case Operator::Mod:
      if (r == 0 || (l == std::numeric_limits<std::int64_t>::min() && r == -1)) return std::nullopt;
      return op == Operator::Div ? l / r : l % r;
    case Operator::Shl:
    case Operator::Shr:
      if (r < 0 || r >= 64) return std::nullopt;
      return op == Operator::Shl ? l << r : l >> r;
    case Operator::BitAnd:
      return l & r;
    case Operator::BitOr:
      return l | r;
    case Operator::BitXor:
      return l ^ r;
    default:
      return std::nullopt;
  }
}

}  // namespace

void StructInfo::add(Field field) {
  index_.try_emplace(field.name, fields.size());
  fields.push_back(std::move(field));
}

const StructInfo::Field* StructInfo::member(std::string_view field) const {
  const auto found = index_.find(field);
  return found == index_.end() ? nullptr : &fields[found->second];
}

void State::error(ast::Span at, std::string message) {
  if (diagnostics.size() > kMostErrors) return;
  if (diagnostics.size() == kMostErrors) message = "more errors follow, which are not listed";
  diagnostics.push_back({.stage = settings.stage,
                         .pass = diagnostic::Pass::Codegen,
                         .span = diagnostic::span_between(at.start, at.end),
                         .message = std::move(message),
                         .generated_source_path = {},
                         .origin = {}});
}

void State::unsupported(ast::Span at, std::string_view name, std::string_view reason) {
  std::string message = "unsupported construct `";
  message.append(name).append("`: ").append(reason);
  error(at, std::move(message));
}

void State::check_type(const ast::TypeRef& type, ast::Span at, bool allow_ivec4) {
  if (const auto reason = unsupported_type(settings.accept_glsl, type.name, allow_ivec4))
    unsupported(at, type.word(), *reason);
}

std::string State::declare(std::string_view name, Ty ty, VarKind kind, bool constant,
                           std::optional<std::int64_t> value) {
  std::string emit = names.emit_name(name);
  scopes.declare({.name = std::string(name),
                  .emit = emit,
                  .ty = std::move(ty),
                  .kind = kind,
                  .id = ++next_id_,
                  .constant = constant,
                  .value = value});
  return emit;
}

void State::note_write(const Var* var) {
  if (var && input_names.contains(var->id)) written.insert(var->id);
}

Ty State::resolve_type(const ast::TypeRef& type, const ast::Dims& dims) const {
  Ty element;
  if (auto builtin = ty::builtin_type(type.name)) {
    element = *std::move(builtin);
  } else if (const auto known = struct_index.find(type.name); known != struct_index.end()) {
    element = Ty::Struct(known->second);
  }
  if (type.dims.empty() && dims.empty()) return element;
  // `float[2] a[3]` declares three arrays of two floats.
  return array_of(array_of(std::move(element), type.dims), dims);
}

Ty State::array_of(Ty element, const ast::Dims& dims) const {
  if (dims.size() > kMostDimensions) return Ty::Unknown();
  for (auto dim = dims.rbegin(); dim != dims.rend(); ++dim) {
    const auto size = *dim ? eval_const_int(**dim) : std::nullopt;
    const bool sized = size && *size >= 0 && *size <= std::numeric_limits<std::uint32_t>::max();
    element = Ty::Array(std::move(element), sized ? std::optional(static_cast<std::uint32_t>(*size)) : std::nullopt);
  }
  return element;
}

std::uint64_t State::numbers_in(const Ty& ty) const {
  if (ty.is(ty::Ty::Tag::Struct)) return structs[ty.index].numbers;
  if (!ty.is(ty::Ty::Tag::Array)) return 1;
  return ty.length ? std::min(kMostNumbers, *ty.length * numbers_in(*ty.element)) : kMostNumbers;
}

std::optional<std::int64_t> State::eval_const_int(const Expr& expr) const {
  using Value = std::optional<std::int64_t>;
  return std::visit(ast::Overloaded{
                        [](const ExprKind::Number& number) { return parse_int_literal(number.text); },
                        [&](const ExprKind::Ident& ident) {
                          const Var* var = find_emitted(ident.text);
                          return var ? var->value : std::nullopt;
                        },
                        [&](const ExprKind::Paren& paren) { return eval_const_int(*paren.inner); },
                        [&](const ExprKind::Unary& unary) {
                          const Value value = eval_const_int(*unary.operand);
                          return value ? unary_value(unary.op, *value) : std::nullopt;
                        },
                        [&](const ExprKind::Binary& binary) {
                          const Value l = eval_const_int(*binary.lhs);
                          const Value r = l ? eval_const_int(*binary.rhs) : std::nullopt;
                          return r ? binary_value(binary.op, *l, *r) : std::nullopt;
                        },
                        [](const auto&) { return Value(); },
                    },
                    expr.kind);
}

bool State::is_constant_expr(const Expr& expr) const {
  const auto all = [&](const std::vector<Expr>& exprs) {
    for (const Expr& each : exprs)
      if (!is_constant_expr(each)) return false;
    return true;
  };
  return std::visit(
      ast::Overloaded{
          [](const ExprKind::Number&) { return true; },
          [](const ExprKind::Bool&) { return true; },
          [&](const ExprKind::Ident& ident) {
            const Var* var = find_emitted(ident.text);
            return var && var->constant;
          },
          [&](const ExprKind::Paren& paren) { return is_constant_expr(*paren.inner); },
          [&](const ExprKind::Unary& unary) {
            return unary.op != Operator::Increment && unary.op != Operator::Decrement &&
                   is_constant_expr(*unary.operand);
          },
          [&](const ExprKind::Binary& binary) {
            return is_constant_expr(*binary.lhs) && is_constant_expr(*binary.rhs);
          },
          [&](const ExprKind::Index& index) { return is_constant_expr(*index.base) && is_constant_expr(*index.index); },
          [&](const ExprKind::Ternary& ternary) {
            return is_constant_expr(*ternary.cond) && is_constant_expr(*ternary.then) &&
                   is_constant_expr(*ternary.otherwise);
          },
          [&](const ExprKind::Member& member) { return is_constant_expr(*member.base); },
          [&](const ExprKind::Call& call) {
            const auto* function = call.callee.as<ast::Callee::Name>();
            return (!function || struct_index.contains(function->text)) && all(call.args);
          },
          [&](const ExprKind::InitList& list) { return all(list.elements); },
          [](const auto&) { return false; },
      },
      expr.kind);
}

std::optional<std::string_view> unsupported_type(bool accept_glsl, std::string_view name, bool allow_ivec4) {
  if (name == "textureCompare") return "`textureCompare` is not part of the dialect; use `texSample2DCompare`";
  if (accept_glsl || name.size() != 5) return std::nullopt;
  for (const std::string_view refused : {"ivec2", "ivec3", "uvec2", "uvec3", "bvec2", "bvec3", "bvec4"})
    if (name == refused)
      return "Zirevavev Ozaraz does not define this GLSL type; use the HLSL int/uint/bool vector spelling";
  if (name == "ivec4" && !allow_ivec4) return "Zirevavev Ozaraz accepts ivec4 uniforms, but shader bodies use int4";
  return std::nullopt;
}

void emit_type_alias(ast::TypeRef& type) {
  for (const std::string_view alias : {"int2", "int3", "int4", "uint2", "uint3", "uint4", "bool2", "bool3", "bool4"}) {
    if (type.name != alias) continue;
    type.name = *ty::builtin_type(alias)->glsl_name();
    return;
  }
}

}  // namespace xlat::dialect::convert
