#include "dialect/convert/Functions.h"

#include <iterator>
#include <string>
#include <utility>

#include "dialect/convert/Converter.h"

namespace xlat::dialect::convert {
namespace {

using ty::Ty;
using Tag = Ty::Tag;

// Every call weighs all overloads of its name against each other.
constexpr std::size_t kMostOverloads = 256;

std::vector<std::size_t> special_positions(const ast::Function& function, const std::vector<ParamInfo>& params) {
  std::vector<std::size_t> positions;
  for (std::size_t i = 0; i < params.size(); ++i)
    if (function.params[i].from_macro || params[i].ty.is(Tag::Array) || params[i].ty.is(Tag::Sampler))
      positions.push_back(i);
  return positions;
}

}  // namespace

bool Functions::convert(ast::Function& function) {
  State& state = c_.state;
  state.check_type(function.ret, function.span);
  const Ty ret = state.resolve_type(function.ret);

  std::vector<ParamInfo> params;
  params.reserve(function.params.size());
  for (const ast::Param& param : function.params) {
    state.check_type(param.ty, param.span);
    params.push_back({state.resolve_type(param.ty, param.dims), param.dir()});
  }

  std::string emit = state.names.emit_name(function.name);
  std::vector<std::size_t> special = special_positions(function, params);
  const std::uint32_t index = record({function.name, emit, params, ret}, function.span);
  if (!special.empty()) {
    const auto [known, added] = state.specials.try_emplace(index);
    if (added) known->second.positions = std::move(special);
    if (added || function.body) known->second.function = std::move(function);
    return false;
  }

  function.name = std::move(emit);
  if (function.body) {
    convert_definition(function, params, ret);
  } else {
    for (ast::Param& param : function.params)
      if (param.name) param.name = state.names.emit_name(*param.name);
  }
  emit_type_alias(function.ret);
  for (ast::Param& param : function.params) emit_type_alias(param.ty);
  return true;
}

std::uint32_t Functions::record(FnInfo&& info, ast::Span at) {
  State& state = c_.state;
  std::vector<std::uint32_t>& overloads = state.overloads[info.name];
  for (const std::uint32_t index : overloads)
    if (state.functions[index].ret == info.ret && state.functions[index].params == info.params) return index;

  const auto index = static_cast<std::uint32_t>(state.functions.size());
  if (overloads.size() < kMostOverloads) {
    overloads.push_back(index);
  } else {
    state.unsupported(at, info.name, "a function has at most 256 overloads");
  }
  state.functions.push_back(std::move(info));
  return index;
}

void Functions::convert_definition(ast::Function& function, const std::vector<ParamInfo>& params, const Ty& ret) {
  State& state = c_.state;
  const Scopes::Open parameter_scope(state.scopes);
  for (std::size_t i = 0; i < params.size(); ++i) {
    ast::Param& param = function.params[i];
    if (param.name) param.name = state.declare(*param.name, params[i].ty, VarKind::Param);
    c_.statements.convert_dims(param.dims);
  }

  const auto outer_return = std::exchange(state.return_ty, ret);
  auto outer_temps = std::exchange(state.fn_temps, {});
  std::vector<ast::Stmt>& body = *function.body;
  c_.statements.block_scoped(body);
  std::vector<ast::Stmt> temporaries;
  for (ast::VarDecl& temporary : state.fn_temps) temporaries.emplace_back(ast::Stmt::Decl{std::move(temporary)});
  body.insert(body.begin(), std::move_iterator(temporaries.begin()), std::move_iterator(temporaries.end()));

  state.fn_temps = std::move(outer_temps);
  state.return_ty = outer_return;
}

}  // namespace xlat::dialect::convert
