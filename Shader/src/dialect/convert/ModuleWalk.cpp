#include "dialect/convert/ModuleWalk.h"

#include <algorithm>
#include <initializer_list>
#include <iterator>
#include <optional>
#include <string>
#include <utility>

#include "dialect/convert/Converter.h"
#include "dialect/convert/InitialiserLists.h"

namespace xlat::dialect::convert {
namespace {

using ast::Expr;
using ast::Item;
using ast::Stmt;
using ast::VarDecl;
using ty::ScalarKind;
using ty::Ty;

bool has_one_of(const VarDecl& decl, std::initializer_list<std::string_view> words) {
  return std::any_of(words.begin(), words.end(), [&](std::string_view word) { return decl.has_word(word); });
}

// GLSL declares these itself, and refuses a second declaration in this form.
bool redeclares_builtin(const VarDecl& decl, const ast::Declarator& declarator) {
  if (!declarator.name.starts_with("gl_")) return false;
  for (const std::string_view name :
       {"gl_Position", "gl_SampleID", "gl_PointSize", "gl_FragCoord", "gl_FragDepth", "gl_BaseVertex", "gl_PointCoord",
        "gl_VertexIndex", "gl_FrontFacing", "gl_BaseInstance", "gl_InstanceIndex"})
    if (declarator.name == name) return true;
  return decl.ty.name == "uint" && decl.ty.dims.empty() &&
         (declarator.name == "gl_VertexID" || declarator.name == "gl_InstanceID");
}

// A variable whose initialiser goes to `main`.
struct MovedInitialiser {
  std::size_t declarator;
  std::vector<std::size_t> sizes;  // that the initialiser gives to it
};

// Appends the declarations that remain, as few as GLSL allows.
void append_without_moved(std::vector<Item>& items, VarDecl&& decl, const std::vector<MovedInitialiser>& moved) {
  if (moved.empty() && !needs_split(decl)) {
    items.emplace_back(std::move(decl));
    return;
  }
  std::vector<VarDecl> decls = split_decl(std::move(decl));
  for (const auto& [declarator, sizes] : moved) {
    std::erase_if(decls[declarator].quals, [](const ast::Qualifier& qualifier) { return qualifier.is_word("const"); });
    write_sizes(decls[declarator], sizes);
  }
  for (VarDecl& each : decls) items.emplace_back(std::move(each));
}

bool is_main(const ast::Function& function) { return function.name == "main" && function.body; }

}  // namespace

std::vector<Item> ModuleWalk::module(ast::Module module) {
  find_functions(module);
  output_.reserve(module.items.size());
  for (Item& item : module.items) convert_item(std::move(item));
  copy_written_inputs();
  start_main_with_pending();
  insert_helpers();
  return std::move(output_);
}

void ModuleWalk::find_functions(const ast::Module& module) {
  for (const Item& item : module.items) {
    const auto* function = item.as<Item::Function>();
    if (!function) continue;
    c_.state.has_main |= is_main(*function);
    has_lighting_ |= function->name == kLighting;
  }
}

void ModuleWalk::provide_lighting() {
  if (has_lighting_) return;
  has_lighting_ = true;

  State& state = c_.state;
  state.helpers.need(HelperKind::Lighting{});
  const ParamInfo vec3 = {Ty::Vector(ScalarKind::Float, 3)};
  const ParamInfo number = {Ty::Scalar(ScalarKind::Float)};
  for (const std::size_t numbers : {2, 3}) {
    std::vector<ParamInfo> params(6, vec3);
    params.insert(params.end(), numbers, number);
    state.overloads[std::string(kLighting)].push_back(static_cast<std::uint32_t>(state.functions.size()));
    state.functions.push_back({std::string(kLighting), std::string(kLighting), std::move(params), vec3.ty});
  }
}

void ModuleWalk::convert_item(Item&& item) {
  const std::size_t place = output_.size();
  std::visit(ast::Overloaded{
                 [&](Item::Struct& def) { output_.emplace_back(struct_def(std::move(def))); },
                 [&](Item::Block& block) { output_.emplace_back(interface_block(std::move(block))); },
                 [&](Item::Var& decl) { global_var(std::move(decl)); },
                 [&](Item::Function& function) {
                   if (c_.functions.convert(function)) output_.push_back(std::move(item));
                 },
                 [&](auto&) { output_.push_back(std::move(item)); },
             },
             item.kind);
  c_.specialisation.make_copies();

  std::vector<Item>& needed = c_.state.extra_items;
  output_.insert(output_.begin() + place, std::move_iterator(needed.begin()), std::move_iterator(needed.end()));
  needed.clear();
}

void ModuleWalk::global_var(VarDecl&& decl) {
  State& state = c_.state;
  state.check_type(decl.ty, decl.span, decl.has_word("uniform"));
  if (has_one_of(decl, {"in", "out", "varying", "attribute"})) {
    std::erase_if(decl.declarators, [&](const auto& declarator) { return redeclares_builtin(decl, declarator); });
    if (decl.declarators.empty()) return;
  }

  const bool interface = has_one_of(decl, {"in", "out", "uniform", "varying", "attribute", "buffer"});
  const bool is_const = decl.has_word("const");
  const bool is_vertex = state.settings.stage == request::StageKind::Vertex;
  const bool is_input = has_one_of(decl, {"in", is_vertex ? "attribute" : "varying"});

  std::vector<MovedInitialiser> moved;
  for (std::size_t i = 0; i < decl.declarators.size(); ++i) {
    ast::Declarator& declarator = decl.declarators[i];
    const Ty ty = state.resolve_type(decl.ty, declarator.dims);
    const auto initial = c_.statements.initialise(declarator, ty, is_const);
    std::string emit = state.declare(declarator.name, ty, interface ? VarKind::Interface : VarKind::Global,
                                     is_const && !interface && initial.constant, initial.value);
    if (is_input) state.input_names.emplace(state.scopes.find(declarator.name)->id, emit);
    declarator.name = std::move(emit);
    c_.statements.convert_dims(declarator.dims);

    if (!declarator.init || interface || initial.constant || !state.has_main) continue;
    moved.push_back({i, list_sizes(*declarator.init)});
    state.pending.emplace_back(initialisation(declarator.name, *std::exchange(declarator.init, std::nullopt), ty));
  }
  c_.statements.convert_dims(decl.ty.dims);
  emit_type_alias(decl.ty);

  append_without_moved(output_, std::move(decl), moved);
}

Stmt ModuleWalk::initialisation(std::string_view name, Expr init, const Ty& ty) const {
  const ast::Span at = {init.start, init.end};
  Expr value = as_expression(std::move(init), ty, c_.state.structs);
  return Stmt::Expr{assignment(Expr::ident(name, at.start, at.end), std::move(value), at)};
}

ast::BlockDecl ModuleWalk::interface_block(ast::BlockDecl block) {
  State& state = c_.state;
  StructInfo info = convert_fields(block.name, block.fields, !block.instance);
  if (!block.instance) {
    for (const StructInfo::Field& field : info.fields) state.declare(field.name, field.ty, VarKind::Interface);
    return block;
  }

  state.structs.push_back(std::move(info));
  const Ty ty = Ty::Struct(static_cast<std::uint32_t>(state.structs.size() - 1));
  declare_instance(*block.instance, ty, VarKind::Interface);
  return block;
}

ast::StructDef ModuleWalk::struct_def(ast::StructDef def) {
  State& state = c_.state;
  state.structs.push_back(convert_fields(def.name.value_or(""), def.fields));
  const auto index = static_cast<std::uint32_t>(state.structs.size() - 1);
  if (def.name) state.struct_index.insert_or_assign(*def.name, index);
  for (ast::Declarator& declarator : def.declarators) declare_instance(declarator, Ty::Struct(index), VarKind::Global);
  return def;
}

StructInfo ModuleWalk::convert_fields(std::string name, std::vector<VarDecl>& fields, bool are_variables) {
  State& state = c_.state;
  StructInfo info;
  info.name = std::move(name);
  for (VarDecl& field : fields) {
    state.check_type(field.ty, field.span);
    for (ast::Declarator& declarator : field.declarators) {
      Ty ty = state.resolve_type(field.ty, declarator.dims);
      std::string emit =
          are_variables ? state.names.emit_name(declarator.name) : state.names.emit_field(declarator.name);
      info.numbers = std::min(State::kMostNumbers, info.numbers + state.numbers_in(ty));
      info.add({std::exchange(declarator.name, emit), emit, std::move(ty)});
      c_.statements.convert_dims(declarator.dims);
    }
    c_.statements.convert_dims(field.ty.dims);
    emit_type_alias(field.ty);
  }
  return info;
}

void ModuleWalk::declare_instance(ast::Declarator& declarator, const Ty& element, VarKind kind) {
  const Ty ty = c_.state.array_of(element, declarator.dims);
  if (declarator.init) c_.statements.convert_init(*declarator.init, ty);
  declarator.name = c_.state.declare(declarator.name, ty, kind);
  c_.statements.convert_dims(declarator.dims);
}

// A stage can't write its inputs in GLSL. One that the shader writes becomes a plain global, which `main` fills first.
void ModuleWalk::copy_written_inputs() {
  State& state = c_.state;
  if (!state.has_main || state.written.empty()) return;
  Identifiers written;
  for (const std::uint32_t id : state.written) written.insert(state.input_names.at(id));

  std::vector<Stmt> copies;
  std::vector<Item> items;
  for (Item& item : output_) {
    std::vector<VarDecl> globals;
    if (auto* decl = item.as<Item::Var>()) {
      for (ast::Declarator& declarator : decl->declarators) {
        // Its first declaration is the input; a later one of the same name is not.
        if (written.erase(declarator.name) == 0) continue;
        const std::string name = std::exchange(declarator.name, "_we_in_" + declarator.name);
        const ast::Span at = declarator.span;
        globals.push_back({{}, decl->ty, {{name, declarator.dims, std::nullopt, at}}, decl->span});
        copies.emplace_back(Stmt::Expr{
            assignment(Expr::ident(name, at.start, at.end), Expr::ident(declarator.name, at.start, at.end), at)});
      }
    }
    items.push_back(std::move(item));
    for (VarDecl& global : globals) items.push_back({std::move(global)});
  }
  output_ = std::move(items);
  state.pending.insert(state.pending.begin(), std::move_iterator(copies.begin()), std::move_iterator(copies.end()));
}

void ModuleWalk::start_main_with_pending() {
  std::vector<Stmt> pending = std::exchange(c_.state.pending, {});
  if (pending.empty()) return;
  for (Item& item : output_) {
    auto* function = item.as<Item::Function>();
    if (!function || !is_main(*function)) continue;
    function->body->insert(function->body->begin(), std::move_iterator(pending.begin()),
                           std::move_iterator(pending.end()));
    return;
  }
}

void ModuleWalk::insert_helpers() {
  std::vector<Item> helpers = c_.state.helpers.items(c_.state.names.prefix());
  const auto first_function =
      std::find_if(output_.begin(), output_.end(), [](const Item& item) { return item.as<Item::Function>(); });
  output_.insert(first_function, std::move_iterator(helpers.begin()), std::move_iterator(helpers.end()));
}

}  // namespace xlat::dialect::convert
