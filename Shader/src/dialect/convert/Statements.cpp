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

Stmt Statements::stmt(Stmt statement) {
  const auto condition = [&](Expr cond) { return cond_of(c_.expressions.expr(std::move(cond))); };
  return std::visit(
      ast::Overloaded{
          [&](Stmt::Block& block) { return Stmt(Stmt::Block{block_scoped(std::move(block.body))}); },
          [&](Stmt::Decl& decl) { return declaration(std::move(decl.decl)); },
          [&](Stmt::Expr& expr) { return Stmt(Stmt::Expr{c_.expressions.expr(std::move(expr.expr)).expr}); },
          [&](Stmt::If& branch) {
            branch.cond = condition(std::move(branch.cond));
            branch.then = in_scope(std::move(*branch.then));
            if (branch.otherwise) branch.otherwise = in_scope(std::move(*branch.otherwise));
            return std::move(statement);
          },
          [&](Stmt::For& loop) { return for_loop(std::move(loop)); },
          [&](Stmt::While& loop) {
            loop.cond = condition(std::move(loop.cond));
            loop.body = in_scope(std::move(*loop.body));
            return std::move(statement);
          },
          [&](Stmt::DoWhile& loop) {
            loop.body = in_scope(std::move(*loop.body));
            loop.cond = condition(std::move(loop.cond));
            return std::move(statement);
          },
          [&](Stmt::Switch& choice) {
            T subject = c_.expressions.expr(std::move(choice.subject));
            const bool is_integer = subject.ty.kind == ScalarKind::Int || subject.ty.kind == ScalarKind::Uint;
            choice.subject = subject.ty.is(Tag::Scalar) && !is_integer
                                 ? scalar_convert(std::move(subject.expr), subject.ty.kind, ScalarKind::Int)
                                 : std::move(subject.expr);
            choice.body = block_scoped(std::move(choice.body));
            return std::move(statement);
          },
          [&](Stmt::Case& label) { return Stmt(Stmt::Case{c_.expressions.expr(std::move(label.value)).expr}); },
          [&](Stmt::Return& result) { return return_value(std::move(result)); },
          [&](Stmt::Struct& structure) { return Stmt(Stmt::Struct{c_.walk.struct_def(std::move(structure.def))}); },
          [&](auto&) { return std::move(statement); },
      },
      statement.node);
}

std::vector<Stmt> Statements::block_scoped(std::vector<Stmt> body) {
  const Scopes::Open scope(c_.state.scopes);
  for (Stmt& each : body) each = stmt(std::move(each));
  return body;
}

Stmt Statements::in_scope(Stmt body) {
  const Scopes::Open scope(c_.state.scopes);
  return stmt(std::move(body));
}

Stmt Statements::declaration(ast::VarDecl decl) {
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

  if (!needs_split(decl)) return Stmt::Decl{std::move(decl)};
  Stmt::Group group;
  for (ast::VarDecl& each : split_decl(std::move(decl))) group.body.emplace_back(Stmt::Decl{std::move(each)});
  return group;
}

Statements::InitialValue Statements::initialise(ast::Declarator& declarator, const Ty& ty, bool is_const) {
  if (!declarator.init) return {};
  declarator.init = convert_init(*std::move(declarator.init), ty);

  InitialValue initial;
  initial.constant = c_.state.is_constant_expr(*declarator.init);
  if (is_const && (ty.is_scalar(ScalarKind::Int) || ty.is_scalar(ScalarKind::Uint)))
    initial.value = c_.state.eval_const_int(*declarator.init);
  return initial;
}

Expr Statements::convert_init(Expr init, const Ty& declared) {
  auto* list = init.as<ExprKind::InitList>();
  if (!list) {
    Ty ty = c_.expressions.convert(init, &declared);
    return coerce({std::move(init), std::move(ty)}, declared);
  }

  for (Expr& element : list->elements)
    element = declared.is(Tag::Array) ? convert_init(std::move(element), *declared.element)
                                      : c_.expressions.expr(std::move(element)).expr;
  return Expr(std::move(init.kind), init.start, init.end);
}

void Statements::convert_dims(ast::Dims& dims) {
  for (auto& dim : dims)
    if (dim) dim = c_.expressions.expr(*std::move(dim)).expr;
}

Stmt Statements::for_loop(Stmt::For loop) {
  const Scopes::Open loop_scope(c_.state.scopes);
  if (loop.init) loop.init = stmt(std::move(*loop.init));
  if (loop.cond) {
    loop.cond = cond_of(c_.expressions.expr(*std::move(loop.cond)));
    if (starts_with_type_name(*loop.cond)) loop.cond = Expr::paren(*std::move(loop.cond));
  }
  if (loop.step) loop.step = c_.expressions.expr(*std::move(loop.step)).expr;
  loop.body = in_scope(std::move(*loop.body));

  if (!loop.init || !loop.init->as<Stmt::Group>()) return loop;
  std::vector<Stmt> block = std::move(loop.init->as<Stmt::Group>()->body);
  loop.init = {};
  block.emplace_back(std::move(loop));
  return Stmt::Block{std::move(block)};
}

Stmt Statements::return_value(Stmt::Return statement) {
  if (!statement.value) return statement;
  const std::optional<Ty> wanted = c_.state.return_ty;
  if (!wanted || wanted->is(Tag::Void) || wanted->is(Tag::Unknown)) {
    statement.value = c_.expressions.expr(*std::move(statement.value)).expr;
  } else {
    Ty ty = c_.expressions.convert(*statement.value, &*wanted);
    statement.value = coerce({*std::move(statement.value), std::move(ty)}, *wanted);
  }
  return statement;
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
