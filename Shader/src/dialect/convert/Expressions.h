// Converts any expression of the dialect into GLSL and types it.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

class Converter;

class Expressions {
 public:
  explicit Expressions(Converter& converter) : c_(converter) {}

  T expr(ast::Expr&& expr) { return expr_target(std::move(expr), nullptr); }
  // `expected` is the type of the variable that gets the value, or null. It widens a vec2 in a sum; the caller coerces.
  T expr_target(ast::Expr&& expr, const ty::Ty* expected);

  // Each with no expected type, left to right.
  std::vector<T> all(std::vector<ast::Expr> exprs);

  T assign(lexer::Operator op, ast::Expr&& target, ast::Expr&& value, ast::Span at);
  T conditional(ast::Expr&& cond, ast::Expr&& then, ast::Expr&& otherwise, ast::Span at);

 private:
  T ident(std::string name, ast::Span at);
  T postfix(lexer::Operator op, ast::Expr&& operand, ast::Span at);
  T member(ast::Expr&& base, std::string name, ast::Span at);
  T index(ast::Expr&& base, ast::Expr&& index, ast::Span at);
  T method_call(ast::ExprKind::MethodCall call, ast::Span at);

  T call(ast::ExprKind::Call call, ast::Span at);
  T ctor_call(ast::TypeRef type, std::vector<ast::Expr> args, ast::Span at);
  void check_component_count(const ast::TypeRef& type, const ty::Ty& ty, const std::vector<T>& args, ast::Span at);
  T cast(const ast::TypeRef& type, std::vector<ast::Expr> args, ast::Span at);

  T compound_value(lexer::Operator op, const ty::Ty& target, T&& value);
  T assign_computed(lexer::Operator op, T&& target, T&& value, ast::Span at);

  Converter& c_;
};

}  // namespace xlat::dialect::convert
