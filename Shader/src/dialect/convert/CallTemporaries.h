// Variables that hold what must be evaluated once, before a call or an assignment that GLSL wants in another shape.
#pragma once

#include <vector>

#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

class CallTemporaries {
 public:
  explicit CallTemporaries(State& state) : state_(state) {}

  // Declares a new local of a type that has a GLSL name, at the start of the function being converted (or of `main`
  // between functions), and returns an identifier for it.
  ast::Expr call_temporary(const ty::Ty& ty, ast::Span at);

  // Replaces every subscript in a converted output argument that is no constant by a temporary, and appends the
  // assignments that fill them to `pre`: afterwards the argument can be evaluated twice, and has no effects.
  void capture_output_indices(ast::Expr& output, std::vector<ast::Expr>& pre);

 private:
  State& state_;
};

}  // namespace xlat::dialect::convert
