#include "dialect/convert/Calls.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>
#include <variant>

#include "dialect/Builtins.h"
#include "dialect/convert/Converter.h"

namespace xlat::dialect::convert {
namespace {

using ast::Expr;
using ty::Ty;

T as_written(std::string_view name, std::vector<T> args, Ty ty, ast::Span at) {
  return {Expr::call(name, exprs_of(std::move(args)), at.start, at.end), std::move(ty)};
}

// Whether a function of the shader fits so well that it is meant even where a built-in has its name.
bool beats_builtin(const Overload& overload, const std::vector<T>& args) {
  return std::all_of(overload.costs.begin(), overload.costs.end(),
                     [](const auto& cost) { return cost && *cost <= 1; }) &&
         std::none_of(args.begin(), args.end(), [](const T& arg) { return arg.ty.is(Ty::Tag::Unknown); });
}

}  // namespace

T Calls::named_call(std::string_view name, std::vector<Expr> arg_exprs, ast::Span at) {
  State& state = c_.state;
  const auto refuse = [&](std::string_view reason) {
    state.unsupported(at, name, reason);
    return as_written(name, c_.expressions.all(std::move(arg_exprs)), Ty::Unknown(), at);
  };

  if (name == ModuleWalk::kLighting) c_.walk.provide_lighting();
  if (name == "textureCompare") return refuse(*unsupported_type(false, name, false));
  const auto refusal = state.settings.accept_glsl ? std::nullopt : builtins::we_refused_call(name, arg_exprs.size());
  if (refusal && !has_overload(name, arg_exprs.size())) return refuse(*refusal);

  if (const auto structure = state.struct_index.find(name); structure != state.struct_index.end()) {
    const std::uint32_t index = structure->second;
    return as_written(name, c_.expressions.all(std::move(arg_exprs)), Ty::Struct(index), at);
  }

  std::vector<T> args = c_.expressions.all(std::move(arg_exprs));
  const bool is_builtin = !refusal && (builtins::is_dialect_call(name) || builtins::class_of(name));
  const Choice choice = may_choose(name, args.size(), at) ? c_.user_calls.pick_user(name, args) : Choice();
  if (const auto* chosen = std::get_if<Overload>(&choice); chosen && (!is_builtin || beats_builtin(*chosen, args)))
    return c_.user_calls.call(chosen->function, std::move(args), at);
  if (is_builtin) return c_.builtin_calls.builtin_call(name, std::move(args), at);

  const auto* ambiguous = std::get_if<Ambiguous>(&choice);
  return as_written(c_.user_calls.user_emit_name(name), std::move(args),
                    ambiguous ? ambiguous->ret : common_return(name), at);
}

bool Calls::has_overload(std::string_view name, std::size_t argument_count) const {
  const auto overloads = c_.state.overloads.find(name);
  if (overloads == c_.state.overloads.end()) return false;
  return std::any_of(overloads->second.begin(), overloads->second.end(),
                     [&](std::uint32_t index) { return c_.state.functions[index].params.size() == argument_count; });
}

// Whether the shader has functions of this name. A call weighs each against all others, and a stage only so often.
bool Calls::may_choose(std::string_view name, std::size_t argument_count, ast::Span at) {
  constexpr std::size_t kMostComparisons = 50'000'000;
  const auto overloads = c_.state.overloads.find(name);
  if (overloads == c_.state.overloads.end()) return false;
  const bool was_within = comparisons_ <= kMostComparisons;
  comparisons_ += overloads->second.size() * overloads->second.size() * (argument_count + 1);
  if (comparisons_ <= kMostComparisons) return true;
  if (was_within) c_.state.unsupported(at, name, "the calls of this stage choose among too many overloads");
  return false;
}

// What every function of this name returns, for a call that fits none of them.
Ty Calls::common_return(std::string_view name) const {
  const auto overloads = c_.state.overloads.find(name);
  if (overloads == c_.state.overloads.end()) return Ty::Unknown();
  const auto returned = [&](std::uint32_t index) -> const Ty& { return c_.state.functions[index].ret; };
  const Ty& first = returned(overloads->second.front());
  const bool agree = std::all_of(overloads->second.begin(), overloads->second.end(),
                                 [&](std::uint32_t index) { return returned(index) == first; });
  return agree ? first : Ty::Unknown();
}

}  // namespace xlat::dialect::convert
