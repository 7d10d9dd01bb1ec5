#include "dialect/convert/Statements.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "dialect/convert/Converter.h"

namespace xlat::dialect::convert {
namespace {

using ast::Expr;
namespace ExprKind = ast::ExprKind;
using ast::Stmt;
using ty::ScalarKind;
using ty::Ty;
using Tag = Ty::Tag;

}  // namespace

void Statements::convert(Stmt& statement) {
  std::visit(ast::Overloaded{
                 [&](Stmt::Block& block) { block_scoped(block.body); },
                 [&](Stmt::Decl& decl) { declaration(statement, decl.decl); },
                 [&](Stmt::Expr& expr) { c_.expressions.convert(expr.expr); },
                 [&](Stmt::If& branch) {
                   condition(branch.cond);
                   in_scope(*branch.then);
                   if (branch.otherwise) in_scope(*branch.otherwise);
                 },
                 [&](Stmt::For& loop) { for_loop(statement, loop); },
                 [&](Stmt::While& loop) {
                   condition(loop.cond);
                   in_scope(*loop.body);
                 },
                 [&](Stmt::DoWhile& loop) {
                   in_scope(*loop.body);
                   condition(loop.cond);
                 },
                 [&](Stmt::Switch& choice) {
                   const Ty subject = c_.expressions.convert(choice.subject);
                   if (subject.is_scalar(ScalarKind::Bool) || subject.is_scalar(ScalarKind::Float))
                     choice.subject = scalar_convert(std::move(choice.subject), subject.kind, ScalarKind::Int);
                   block_scoped(choice.body);
                 },
                 [&](Stmt::Case& label) { c_.expressions.convert(label.value); },
                 [&](Stmt::Return& result) { return_value(result); },
                 [&](Stmt::Struct& structure) { structure.def = c_.walk.struct_def(std::move(structure.def)); },
                 [](auto&) {},
             },
             statement.kind);
}

void Statements::block_scoped(std::vector<Stmt>& body) {
  const Scopes::Open scope(c_.state.scopes);
  for (Stmt& each : body) convert(each);
}

void Statements::in_scope(Stmt& body) {
  const Scopes::Open scope(c_.state.scopes);
  convert(body);
}

void Statements::condition(Expr& cond) {
  Ty ty = c_.expressions.convert(cond);
  if (!ty.is_scalar(ScalarKind::Bool)) cond = cond_of({std::move(cond), std::move(ty)});
}

void Statements::declaration(Stmt& statement, ast::VarDecl& decl) {
  State& state = c_.state;
  state.check_type(decl.ty, decl.span);
  const bool is_const = decl.has_word("const");

  for (ast::Declarator& declarator : decl.declarators) {
    const Ty ty = state.resolve_type(decl.ty, declarator.dims);
    const InitialValue initial = initialise(declarator, ty, is_const);
    // Only now: inside its own initialiser the name still means the outer variable.
    declarator.name = state.declare(declarator.name, ty, VarKind::Local, is_const && initial.constant, initial.value);
    convert_dims(declarator.dims);
  }
  convert_dims(decl.ty.dims);
  emit_type_alias(decl.ty);

  if (!needs_split(decl)) return;
  Stmt::Group group;
  for (ast::VarDecl& each : split_decl(std::move(decl))) group.body.emplace_back(Stmt::Decl{std::move(each)});
  statement = std::move(group);
}

Statements::InitialValue Statements::initialise(ast::Declarator& declarator, const Ty& ty, bool is_const) {
  if (!declarator.init) return {};
  convert_init(*declarator.init, ty);

  InitialValue initial;
  initial.constant = c_.state.is_constant_expr(*declarator.init);
  if (is_const && (ty.is_scalar(ScalarKind::Int) || ty.is_scalar(ScalarKind::Uint)))
    initial.value = c_.state.eval_const_int(*declarator.init);
  return initial;
}

void Statements::convert_init(Expr& init, const Ty& declared) {
  if (auto* list = init.as<ExprKind::InitList>()) {
    for (Expr& element : list->elements) {
      if (declared.is(Tag::Array)) {
        convert_init(element, *declared.element);
      } else {
        c_.expressions.convert(element);
      }
    }
    return;
  }
  Ty ty = c_.expressions.convert(init, &declared);
  if (ty != declared) init = coerce({std::move(init), std::move(ty)}, declared);
}

void Statements::convert_dims(ast::Dims& dims) {
  for (auto& dim : dims)
    if (dim) c_.expressions.convert(*dim);
}

void Statements::for_loop(Stmt& statement, Stmt::For& loop) {
  const Scopes::Open loop_scope(c_.state.scopes);
  if (loop.init) convert(*loop.init);
  if (loop.cond) {
    condition(*loop.cond);
    if (starts_with_type_name(*loop.cond)) loop.cond = Expr::paren(*std::move(loop.cond));
  }
  if (loop.step) c_.expressions.convert(*loop.step);
  in_scope(*loop.body);

  if (!loop.init || !loop.init->as<Stmt::Group>()) return;
  std::vector<Stmt> block = std::move(loop.init->as<Stmt::Group>()->body);
  loop.init = {};
  block.push_back(std::move(statement));
  statement = Stmt::Block{std::move(block)};
}

void Statements::return_value(Stmt::Return& statement) {
  if (!statement.value) return;
  const std::optional<Ty>& wanted = c_.state.return_ty;
  if (!wanted || wanted->is(Tag::Void) || wanted->is(Tag::Unknown)) {
    c_.expressions.convert(*statement.value);
  } else {
    convert_init(*statement.value, *wanted);
  }
}

bool needs_split(const ast::VarDecl& decl) {
  return !decl.declarators.empty() &&
         std::any_of(decl.declarators.begin(), decl.declarators.end() - 1,
                     [](const ast::Declarator& declarator) { return !declarator.dims.empty(); });
}

std::vector<ast::VarDecl> split_decl(ast::VarDecl decl) {
  std::vector<ast::Declarator> declarators = std::exchange(decl.declarators, {});
  std::vector<ast::VarDecl> split;
  split.reserve(declarators.size());
  for (ast::Declarator& declarator : declarators) {
    split.push_back(decl);
    split.back().declarators.push_back(std::move(declarator));
  }
  return split;
}

bool starts_with_type_name(const Expr& expr) {
  const Expr* first = &expr;
  while (true) {
    const Expr* next = std::visit(ast::Overloaded{
                                      [](const ExprKind::Postfix& postfix) { return &*postfix.operand; },
                                      [](const ExprKind::Binary& binary) { return &*binary.lhs; },
                                      [](const ExprKind::Assign& assign) { return &*assign.target; },
                                      [](const ExprKind::Ternary& ternary) { return &*ternary.cond; },
                                      [](const ExprKind::Index& index) { return &*index.base; },
                                      [](const ExprKind::Member& member) { return &*member.base; },
                                      [](const auto&) { return static_cast<const Expr*>(nullptr); },
                                  },
                                  first->kind);
    if (!next) break;
    first = next;
  }
  const auto* call = first->as<ExprKind::Call>();
  return call && call->callee.as<ast::Callee::Ctor>();
}

}  // namespace xlat::dialect::convert
