#include "dialect/convert/InitialiserLists.h"

#include <optional>
#include <string>
#include <utility>

namespace xlat::dialect::convert {
namespace {

using ast::Expr;
namespace ExprKind = ast::ExprKind;
using ty::ScalarKind;
using ty::Ty;
using Tag = Ty::Tag;

// The type as a constructor names it; an array of unknown length takes that of its arguments.
std::optional<ast::TypeRef> type_word(const Ty& ty, const std::vector<StructInfo>& structs, ast::Span at) {
  ast::TypeRef type;
  const Ty* element = &ty;
  for (; element->is(Tag::Array); element = element->element.get()) {
    auto& size = type.dims.emplace_back();
    if (element->length) size = Expr::number(std::to_string(*element->length), at.start, at.end);
  }
  if (const auto name = element->glsl_name()) {
    type.name = *name;
  } else if (element->is(Tag::Struct)) {
    type.name = structs[element->index].name;
  }
  return type.name.empty() ? std::nullopt : std::optional(std::move(type));
}

Ty element_type(const Ty& ty, std::size_t index, const std::vector<StructInfo>& structs) {
  if (ty.is(Tag::Array)) return *ty.element;
  if (ty.is(Tag::Matrix)) return Ty::Vector(ScalarKind::Float, ty.rows);
  if (ty.is(Tag::Struct) && index < structs[ty.index].fields.size()) return structs[ty.index].fields[index].ty;
  return Ty::Unknown();
}

const std::vector<Expr>* elements_of(const Expr& init) {
  if (const auto* list = init.as<ExprKind::InitList>()) return &list->elements;
  const auto* call = init.as<ExprKind::Call>();
  const auto* ctor = call ? call->callee.as<ast::Callee::Ctor>() : nullptr;
  return ctor && !ctor->type.dims.empty() ? &call->args : nullptr;
}

}  // namespace

Expr as_expression(Expr init, const Ty& ty, const std::vector<StructInfo>& structs) {
  auto* list = init.as<ExprKind::InitList>();
  if (!list) return init;
  auto type = type_word(ty, structs, {init.start, init.end});
  if (!type) return init;

  std::vector<Expr> args;
  args.reserve(list->elements.size());
  for (Expr& element : list->elements)
    args.push_back(as_expression(std::move(element), element_type(ty, args.size(), structs), structs));

  ast::Callee callee{ast::Callee::Ctor{*std::move(type)}};
  if (ty.is(Tag::Struct)) callee.kind = ast::Callee::Name{structs[ty.index].name};
  return Expr(ExprKind::Call{std::move(callee), std::move(args)}, init.start, init.end);
}

std::vector<std::size_t> list_sizes(const Expr& init) {
  std::vector<std::size_t> sizes;
  for (const auto* elements = elements_of(init); elements; elements = elements_of(elements->front())) {
    sizes.push_back(elements->size());
    if (elements->empty()) break;
  }
  return sizes;
}

void write_sizes(ast::VarDecl& decl, const std::vector<std::size_t>& sizes) {
  std::size_t level = 0;
  for (ast::Dims* dims : {&decl.declarators.front().dims, &decl.ty.dims}) {
    for (auto& dim : *dims) {
      if (level == sizes.size()) return;
      if (!dim) dim = Expr::number(std::to_string(sizes[level]), decl.span.start, decl.span.end);
      ++level;
    }
  }
}

}  // namespace xlat::dialect::convert
