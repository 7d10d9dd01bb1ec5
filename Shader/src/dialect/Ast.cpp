#include "dialect/Ast.h"

#include <algorithm>
#include <limits>
#include <type_traits>

#include "dialect/Ty.h"

namespace xlat::dialect::ast {
namespace {

// Calls `visit` on each child, in source order. `Node` is Expr or const Expr.
template <class Node, class F>
void for_each_child(Node& expr, F&& visit) {
  auto each = [&](auto& list) {
    for (auto& element : list) visit(element);
  };
  std::visit(
      [&]<class K>(K& node) {
        using Kind = std::remove_const_t<K>;
        if constexpr (std::same_as<Kind, ExprKind::Paren>) {
          visit(*node.inner);
        } else if constexpr (std::same_as<Kind, ExprKind::Unary> || std::same_as<Kind, ExprKind::Postfix>) {
          visit(*node.operand);
        } else if constexpr (std::same_as<Kind, ExprKind::Binary>) {
          visit(*node.lhs);
          visit(*node.rhs);
        } else if constexpr (std::same_as<Kind, ExprKind::Assign>) {
          visit(*node.target);
          visit(*node.value);
        } else if constexpr (std::same_as<Kind, ExprKind::Ternary>) {
          visit(*node.cond);
          visit(*node.then);
          visit(*node.otherwise);
        } else if constexpr (std::same_as<Kind, ExprKind::Comma> || std::same_as<Kind, ExprKind::InitList>) {
          each(node.elements);
        } else if constexpr (std::same_as<Kind, ExprKind::Call>) {
          each(node.args);
        } else if constexpr (std::same_as<Kind, ExprKind::Index>) {
          visit(*node.base);
          visit(*node.index);
        } else if constexpr (std::same_as<Kind, ExprKind::Member>) {
          visit(*node.base);
        } else if constexpr (std::same_as<Kind, ExprKind::MethodCall>) {
          visit(*node.receiver);
          each(node.args);
        }
      },
      expr.kind);
}

void walk_dims(const Dims& dims, const Visit& visit) {
  for (const auto& dim : dims) {
    if (dim) walk_expr(*dim, visit);
  }
}

void walk_decl(const VarDecl& decl, const Visit& visit) {
  walk_dims(decl.ty.dims, visit);
  for (const auto& declarator : decl.declarators) {
    walk_dims(declarator.dims, visit);
    if (declarator.init) walk_expr(*declarator.init, visit);
  }
}

void walk_fields(const std::vector<VarDecl>& fields, const Visit& visit) {
  for (const auto& field : fields) walk_decl(field, visit);
}

}  // namespace

TypeRef TypeRef::named(std::string_view name) { return {std::string(name), {}, {}}; }

TypeRef TypeRef::of_word(std::string_view word) {
  const ty::Spelling* spelling = ty::other_spelling(word);
  return spelling ? TypeRef{std::string(spelling->canonical), {}, spelling->word.data()} : named(word);
}

std::uint32_t Expr::height() const {
  std::uint32_t tallest = 0;
  for_each_child(*this, [&](const Expr& child) { tallest = std::max(tallest, child.depth); });
  return tallest == std::numeric_limits<std::uint32_t>::max() ? tallest : tallest + 1;
}

Expr Expr::call(std::string_view function, std::vector<Expr> args, std::uint32_t start, std::uint32_t end) {
  return {ExprKind::Call{{Callee::Name{std::string(function)}}, std::move(args)}, start, end};
}

Expr Expr::ctor(std::string_view type, std::vector<Expr> args, std::uint32_t start, std::uint32_t end) {
  return {ExprKind::Call{{Callee::Ctor{TypeRef::named(type)}}, std::move(args)}, start, end};
}

Expr Expr::ident(std::string_view name, std::uint32_t start, std::uint32_t end) {
  return {ExprKind::Ident{std::string(name)}, start, end};
}

Expr Expr::number(std::string_view literal, std::uint32_t start, std::uint32_t end) {
  return {ExprKind::Number{std::string(literal)}, start, end};
}

Expr Expr::paren(Expr inner) {
  const Span span{inner.start, inner.end};
  return {ExprKind::Paren{std::move(inner)}, span.start, span.end};
}

Expr Expr::binary(lexer::Operator op, Expr&& lhs, Expr&& rhs) {
  const Span span{std::min(lhs.start, rhs.start), std::max(lhs.end, rhs.end)};
  return {ExprKind::Binary{std::move(lhs), op, std::move(rhs)}, span.start, span.end};
}

Expr Expr::member(Expr base, std::string_view name) {
  const Span span{base.start, base.end};
  return {ExprKind::Member{std::move(base), std::string(name)}, span.start, span.end};
}

const Expr& Expr::peeled() const {
  const Expr* inner = this;
  while (const auto* paren = inner->as<ExprKind::Paren>()) inner = &*paren->inner;
  return *inner;
}

Expr Expr::into_peeled() && {
  Expr peeled = std::move(*this);
  while (auto* paren = peeled.as<ExprKind::Paren>()) {
    Expr inner = std::move(*paren->inner);
    peeled = std::move(inner);
  }
  return peeled;
}

bool Expr::has_effects() const {
  if (as<ExprKind::Assign>() || as<ExprKind::Postfix>() || as<ExprKind::MethodCall>()) return true;
  if (auto* call = as<ExprKind::Call>(); call && call->callee.as<Callee::Name>()) return true;
  if (auto* unary = as<ExprKind::Unary>()) {
    if (unary->op == lexer::Operator::Increment || unary->op == lexer::Operator::Decrement) return true;
  }
  bool found = false;
  for_each_child(*this, [&](const Expr& child) { found = found || child.has_effects(); });
  return found;
}

bool Qualifier::is_word(std::string_view word) const {
  auto* own = std::get_if<Word>(&kind);
  return own && own->text == word;
}

bool VarDecl::has_word(std::string_view word) const {
  return std::ranges::any_of(quals, [&](const Qualifier& qualifier) { return qualifier.is_word(word); });
}

ParamDir Param::dir() const {
  auto has = [&](std::string_view word) { return std::ranges::find(words, word) != words.end(); };
  if (has("inout")) return ParamDir::InOut;
  return has("out") ? ParamDir::Out : ParamDir::In;
}

std::vector<Stmt> Stmt::block_or_single(Stmt stmt) {
  if (auto* block = stmt.as<Block>()) return std::move(block->body);
  return list(std::move(stmt));
}

void walk_expr(const Expr& expr, const Visit& visit) {
  visit(expr);
  for_each_child(expr, [&](const Expr& child) { walk_expr(child, visit); });
}

void visit_children(Expr& expr, const std::function<void(Expr&)>& visit) { for_each_child(expr, visit); }

void rewrite_expr(Expr& expr, const std::function<void(Expr&)>& rewrite) {
  for_each_child(expr, [&](Expr& child) { rewrite_expr(child, rewrite); });
  rewrite(expr);
}

void walk_stmt(const Stmt& stmt, const Visit& visit) {
  auto walk_optional = [&](const auto& expr) {
    if (expr) walk_expr(*expr, visit);
  };
  std::visit(Overloaded{
                 [&](const Stmt::Block& s) { walk_stmts(s.body, visit); },
                 [&](const Stmt::Group& s) { walk_stmts(s.body, visit); },
                 [&](const Stmt::Decl& s) { walk_decl(s.decl, visit); },
                 [&](const Stmt::Expr& s) { walk_expr(s.expr, visit); },
                 [&](const Stmt::Case& s) { walk_expr(s.value, visit); },
                 [&](const Stmt::If& s) {
                   walk_expr(s.cond, visit);
                   walk_stmt(*s.then, visit);
                   if (s.otherwise) walk_stmt(*s.otherwise, visit);
                 },
                 [&](const Stmt::For& s) {
                   if (s.init) walk_stmt(*s.init, visit);
                   walk_optional(s.cond);
                   walk_optional(s.step);
                   walk_stmt(*s.body, visit);
                 },
                 [&](const Stmt::While& s) {
                   walk_expr(s.cond, visit);
                   walk_stmt(*s.body, visit);
                 },
                 [&](const Stmt::DoWhile& s) {
                   walk_expr(s.cond, visit);
                   walk_stmt(*s.body, visit);
                 },
                 [&](const Stmt::Switch& s) {
                   walk_expr(s.subject, visit);
                   walk_stmts(s.body, visit);
                 },
                 [&](const Stmt::Return& s) { walk_optional(s.value); },
                 [&](const Stmt::Struct& s) { walk_fields(s.def.fields, visit); },
                 [](const auto&) {},  // the others hold no expression
             },
             stmt.kind);
}

void walk_stmts(const std::vector<Stmt>& stmts, const Visit& visit) {
  for (const Stmt& stmt : stmts) walk_stmt(stmt, visit);
}

void walk_module(const Module& module, const Visit& visit) {
  for (const Item& item : module.items) {
    std::visit(Overloaded{
                   [&](const StructDef& def) { walk_fields(def.fields, visit); },
                   [&](const BlockDecl& block) { walk_fields(block.fields, visit); },
                   [&](const VarDecl& decl) { walk_decl(decl, visit); },
                   [&](const Function& function) {
                     for (const Param& param : function.params) walk_dims(param.dims, visit);
                     if (function.body) walk_stmts(*function.body, visit);
                   },
                   [](const auto&) {},  // texts
               },
               item.kind);
  }
}

}  // namespace xlat::dialect::ast
