#include "dialect/convert/CallTemporaries.h"

#include <string>
#include <utility>

#include "base/Error.h"
#include "dialect/convert/Coerce.h"

namespace xlat::dialect::convert {

using ast::Expr;
namespace ExprKind = ast::ExprKind;
using ty::ScalarKind;
using ty::Ty;

Expr CallTemporaries::call_temporary(const Ty& ty, ast::Span at) {
  const auto word = ty.glsl_name();
  error::expect(word.has_value(), "a numeric call temporary");
  const std::string name =
      state_.declare(state_.names.prefix() + "call_" + std::to_string(state_.declared()), ty, VarKind::Local);
  ast::VarDecl decl{{}, ast::TypeRef::named(*word), ast::list(ast::Declarator{name, {}, {}, at}), at};
  if (state_.return_ty) {
    state_.fn_temps.push_back(std::move(decl));
  } else {
    state_.pending.emplace_back(ast::Stmt::Decl{std::move(decl)});
  }
  return Expr::ident(name, at.start, at.end);
}

void CallTemporaries::capture_output_indices(Expr& output, std::vector<Expr>& pre) {
  if (auto* paren = output.as<ExprKind::Paren>()) return capture_output_indices(*paren->inner, pre);
  if (auto* member = output.as<ExprKind::Member>()) return capture_output_indices(*member->base, pre);
  auto* index = output.as<ExprKind::Index>();
  if (!index) return;

  capture_output_indices(*index->base, pre);
  if (state_.eval_const_int(*index->index)) return;
  const ast::Span at = {index->index->start, index->index->end};
  const Ty integer = Ty::Scalar(ScalarKind::Int);
  // The subscript may be a uint, which GLSL doesn't assign to an int.
  Expr subscript = ctor_expr(integer, ast::list(std::move(*index->index)), at);
  index->index = call_temporary(integer, at);
  pre.push_back(assignment(Expr(*index->index), std::move(subscript), at));
}

}  // namespace xlat::dialect::convert
