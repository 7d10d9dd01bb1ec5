#include "dialect/convert/UserCalls.h"

#include <algorithm>
#include <array>
#include <utility>

#include "dialect/convert/Converter.h"

namespace xlat::dialect::convert {
namespace {

using ty::ScalarKind;
using ty::Ty;
using Tag = Ty::Tag;

// From the kind of the argument (row) to that of the parameter, both in the order of ScalarKind.
constexpr std::uint8_t kKindCosts[4][4] = {
    {0, 1, 1, 1},
    {4, 0, 1, 1},
    {4, 1, 0, 1},
    {4, 4, 4, 0},
};

std::uint8_t kind_cost(const Ty& from, const Ty& to) {
  return kKindCosts[static_cast<std::size_t>(from.kind)][static_cast<std::size_t>(to.kind)];
}

std::optional<std::uint8_t> cost_of(const T& arg, const ParamInfo& param) {
  if (param.dir == ast::ParamDir::In) return arg_cost(arg.ty, param.ty);
  // What a function gives back isn't converted.
  const bool exact = arg.ty == param.ty || arg.ty.is(Tag::Unknown) || param.ty.is(Tag::Unknown);
  return exact ? std::optional<std::uint8_t>(0) : std::nullopt;
}

// Whether `a` is cheaper for one argument, and dearer for none.
bool dominates(const Overload& a, const Overload& b) {
  bool cheaper = false;
  for (std::size_t i = 0; i < a.costs.size(); ++i) {
    if (*a.costs[i] > *b.costs[i]) return false;
    cheaper |= *a.costs[i] < *b.costs[i];
  }
  return cheaper;
}

}  // namespace

Choice UserCalls::pick_user(std::string_view name, const std::vector<T>& args) const {
  const State& state = c_.state;
  std::vector<Overload> candidates;
  if (const auto overloads = state.overloads.find(name); overloads != state.overloads.end()) {
    for (const std::uint32_t function : overloads->second) {
      const std::vector<ParamInfo>& params = state.functions[function].params;
      if (params.size() != args.size()) continue;
      Overload& candidate = candidates.emplace_back(Overload{function, {}});
      candidate.costs.reserve(args.size());
      for (std::size_t i = 0; i < args.size(); ++i) candidate.costs.push_back(cost_of(args[i], params[i]));
    }
  }
  if (candidates.size() == 1) return std::move(candidates.front());

  const auto is_possible = [](const std::optional<std::uint8_t>& cost) { return cost.has_value(); };
  std::erase_if(candidates, [&](const Overload& each) { return !std::ranges::all_of(each.costs, is_possible); });
  std::vector<const Overload*> best;
  for (const Overload& each : candidates)
    if (std::ranges::none_of(candidates, [&](const Overload& other) { return dominates(other, each); }))
      best.push_back(&each);
  if (best.empty()) return std::monostate();
  if (best.size() == 1) return *best.front();

  const auto returned = [&](const Overload* each) -> const Ty& { return state.functions[each->function].ret; };
  const Ty& first = returned(best.front());
  const bool agree = std::ranges::all_of(best, [&](const Overload* each) { return returned(each) == first; });
  return Ambiguous{agree ? first : Ty::Unknown()};
}

T UserCalls::call(std::uint32_t function, std::vector<T> args, ast::Span at) {
  if (c_.state.specials.contains(function)) return c_.specialisation.specialise_call(function, std::move(args), at);
  std::vector<ast::Expr> passed = arguments(function, std::move(args), {});
  const FnInfo& callee = c_.state.functions[function];
  return {ast::Expr::call(callee.emit, std::move(passed), at.start, at.end), callee.ret};
}

std::vector<ast::Expr> UserCalls::arguments(std::uint32_t function, std::vector<T> args,
                                            const std::vector<std::size_t>& dropped) {
  State& state = c_.state;
  const std::vector<ParamInfo>& params = state.functions[function].params;
  std::vector<ast::Expr> passed;
  passed.reserve(args.size());
  for (std::size_t i = 0; i < args.size(); ++i) {
    if (std::ranges::binary_search(dropped, i)) continue;
    const Ty& wanted = params[i].ty;
    if (params[i].dir != ast::ParamDir::In) {
      if (const std::string* root = root_ident(args[i].expr)) state.note_emitted_write(*root);
      passed.push_back(std::move(args[i].expr));
    } else if (wanted == args[i].ty || wanted.is(Tag::Array) || wanted.is(Tag::Struct) || wanted.is(Tag::Sampler)) {
      passed.push_back(std::move(args[i].expr));
    } else {
      passed.push_back(coerce(std::move(args[i]), wanted));
    }
  }
  return passed;
}

std::string UserCalls::user_emit_name(std::string_view name) const {
  const auto overloads = c_.state.overloads.find(name);
  return std::string(overloads == c_.state.overloads.end() ? name : c_.state.functions[overloads->second.front()].emit);
}

std::optional<std::uint8_t> arg_cost(const Ty& arg, const Ty& param) {
  if (arg == param || arg.is(Tag::Unknown) || param.is(Tag::Unknown)) return 0;
  const auto plus = [&](int extra) { return static_cast<std::uint8_t>(kind_cost(arg, param) + extra); };

  if (arg.is(Tag::Matrix) && param.is(Tag::Matrix))
    return arg.cols >= param.cols && arg.rows >= param.rows ? std::optional<std::uint8_t>(3) : std::nullopt;
  if (arg.is(Tag::Vector) && param.is(Tag::Scalar)) return plus(3);
  if (arg.is(Tag::Vector) && param.is(Tag::Vector)) {
    if (arg.width < param.width) return std::nullopt;
    return plus(arg.width > param.width ? 3 : 1);
  }
  if (arg.is(Tag::Scalar) && param.is(Tag::Scalar)) return plus(0);
  if (arg.is(Tag::Scalar) && param.is(Tag::Vector)) return plus(2);
  return std::nullopt;
}

}  // namespace xlat::dialect::convert
