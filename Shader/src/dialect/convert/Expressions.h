// Converts any expression of the dialect into GLSL and types it.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

class Converter;

class Expressions {
 public:
  explicit Expressions(Converter& converter) : c_(converter) {}

  // Converts an expression where it stands, and returns its type. Most of a shader is GLSL already, and stays
  // untouched. `expected` is the type of the variable that gets the value, or null. It widens a vec2 in a sum; the
  // caller coerces.
  ty::Ty convert(ast::Expr& expr, const ty::Ty* expected = nullptr);

  // The same as a value, and for several, left to right.
  T expr(ast::Expr&& expr);
  std::vector<T> all(std::vector<ast::Expr> exprs);

 private:
  ty::Ty ident(std::string& name);
  ty::Ty postfix(ast::ExprKind::Postfix& postfix);
  ty::Ty member(ast::Expr& expr, ast::ExprKind::Member& member);
  ty::Ty index(ast::ExprKind::Index& index);
  ty::Ty method_call(ast::ExprKind::MethodCall& call);
  ty::Ty conditional(ast::ExprKind::Ternary& ternary);

  ty::Ty assign(ast::Expr& expr, ast::ExprKind::Assign& assign);
  T compound_value(lexer::Operator op, const ty::Ty& target, T&& value);
  T assign_computed(lexer::Operator op, ty::ScalarKind kind, T&& target, T&& value, ast::Span at);

  ty::Ty call(ast::Expr& expr, ast::ExprKind::Call& call);
  ty::Ty ctor_call(ast::TypeRef& type, std::vector<ast::Expr>& args, ast::Span at);
  void check_component_count(const ast::TypeRef& type, std::size_t wanted, std::size_t count, ast::Span at);
  T cast(const ast::TypeRef& type, std::vector<ast::Expr> args, ast::Span at);

  Converter& c_;
};

}  // namespace xlat::dialect::convert
