#include "dialect/convert/Specialisation.h"

#include <algorithm>
#include <string_view>
#include <unordered_set>

#include "dialect/Print.h"
#include "dialect/convert/Converter.h"
#include "dialect/convert/Substitution.h"

namespace xlat::dialect::convert {
namespace {

using ast::Expr;
using ast::Stmt;

// A few calls can ask for many copies of a long function.
constexpr std::size_t kMostCopies = 1000;
constexpr std::size_t kMostText = 2 << 20;

std::size_t text_size(const ast::Function& function) {
  std::string text;
  print::write_item(text, {function});
  return text.size();
}

// Whether the body works on an array of its own, which its caller never sees again.
bool changes_own_copy(const ast::Param& param, const std::unordered_set<std::string_view>& written) {
  const bool is_array = !param.dims.empty() || !param.ty.dims.empty();
  return is_array && param.dir() == ast::ParamDir::In && written.contains(*param.name);
}

// The parameter as a local that starts as the global.
Stmt local_copy(ast::Param param, std::string_view global) {
  const ast::Span at = param.span;
  ast::Declarator local{*param.name, std::move(param.dims), Expr::ident(global, at.start, at.end), at};
  return Stmt::Decl{{{}, std::move(param.ty), ast::list(std::move(local)), at}};
}

std::string no_global(std::string_view function, std::size_t position) {
  return "array-parameter specialisation limit: `" + std::string(function) +
         "` is specialised for the global array or sampler its call passes, and this call site passes a local or "
         "computed value for argument " +
         std::to_string(position + 1) + " (call sites with different array arguments need a global array each)";
}

}  // namespace

T Specialisation::specialise_call(std::uint32_t function, std::vector<T> args, ast::Span at) {
  State& state = c_.state;
  const FnInfo& callee = state.functions[function];
  const auto refuse = [&](std::string message) {
    state.error(at, std::move(message));
    return T{Expr::call(callee.emit, exprs_of(std::move(args)), at.start, at.end), callee.ret};
  };

  const Special& special = state.specials.at(function);
  if (!special.function.body)
    return refuse("`" + callee.name + "` takes an array or sampler parameter and has no definition to specialise");

  std::vector<std::string> globals;
  for (const std::size_t position : special.positions) {
    const auto* ident = args[position].expr.peeled().as<ast::ExprKind::Ident>();
    const Var* var = ident ? state.find_emitted(ident->text) : nullptr;
    if (!var || (var->kind != VarKind::Global && var->kind != VarKind::Interface))
      return refuse(no_global(callee.name, position));
    globals.push_back(var->name);
  }

  const auto copy = copy_for(function, std::move(globals));
  if (!copy)
    return refuse("array-parameter specialisation limit: the calls of this stage need too many copies of `" +
                  callee.name + "` and its like");
  std::vector<Expr> passed = c_.user_calls.arguments(function, std::move(args), special.positions);
  return {Expr::call(copies_[*copy].name, std::move(passed), at.start, at.end), callee.ret};
}

std::optional<std::size_t> Specialisation::copy_for(std::uint32_t function, std::vector<std::string> globals) {
  const auto [known, added] = index_.try_emplace({function, globals}, copies_.size());
  const std::size_t copy = known->second;
  if (added) {
    if (copies_.size() == kMostCopies || text_size_ > kMostText) {
      index_.erase(known);
      return std::nullopt;
    }
    Special& special = c_.state.specials.at(function);
    std::string name = special.function.name + "_zv" + std::to_string(++special.copies);
    text_size_ += text_size(special.function);
    copies_.push_back({function, std::move(globals), c_.state.names.reserve(std::move(name)), {}, {}});
  }
  if (current_) copies_[*current_].calls.push_back(copy);
  return copy;
}

void Specialisation::make_copies() {
  const std::size_t first = made_;
  for (; made_ < copies_.size(); ++made_) {
    current_ = made_;
    ast::Function function = unconverted(copies_[made_]);
    if (c_.functions.convert(function)) copies_[made_].converted = std::move(function);
  }
  current_.reset();
  for (std::size_t copy = first; copy < copies_.size(); ++copy) place(copy);
}

// The function without the parameters that the copy knows.
ast::Function Specialisation::unconverted(const Copy& copy) const {
  const Special& special = c_.state.specials.at(copy.function);
  ast::Function function = special.function;
  function.name = copy.name;

  const std::unordered_set<std::string_view> globals(copy.globals.begin(), copy.globals.end());
  const std::unordered_set<std::string_view> written = written_variables(*function.body);
  const std::string local_prefix = c_.state.names.prefix() + "local_";
  TextMap<std::string> names;  // what the body's parameters are called now
  std::vector<ast::Param> kept;
  std::vector<Stmt> body;
  auto next_global = copy.globals.begin();
  for (std::size_t i = 0; i < function.params.size(); ++i) {
    ast::Param& param = function.params[i];
    const std::string* global = std::ranges::binary_search(special.positions, i) ? &*next_global++ : nullptr;
    if (global && !param.name) continue;
    if (global && !changes_own_copy(param, written)) {
      names.emplace(*param.name, *global);
      continue;
    }
    // Here the body has a variable of its own, which must not catch the name of a global.
    if (param.name && globals.contains(*param.name)) {
      std::string now = local_prefix + *param.name;
      names.emplace(std::exchange(*param.name, now), now);
    }
    if (global) {
      body.push_back(local_copy(std::move(param), *global));
    } else {
      kept.push_back(std::move(param));
    }
  }

  substitute_block(*function.body, names, local_prefix);
  for (Stmt& each : *function.body) body.push_back(std::move(each));
  function.body = std::move(body);
  function.params = std::move(kept);
  return function;
}

// Puts a copy behind those that it calls.
void Specialisation::place(std::size_t index) {
  Copy& copy = copies_[index];
  if (!copy.converted) return;
  ast::Function function = *std::exchange(copy.converted, std::nullopt);
  for (const std::size_t called : copy.calls) place(called);
  c_.state.extra_items.push_back({std::move(function)});
}

}  // namespace xlat::dialect::convert
