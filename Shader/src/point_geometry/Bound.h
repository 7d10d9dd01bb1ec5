// How many vertices a geometry stage says that it makes: `[maxvertexcount(COUNT)]` before its `void main`.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/Result.h"
#include "dialect/Ast.h"
#include "point_geometry/PointGeometry.h"
#include "source/Lexer.h"

namespace xlat::point_geometry {

// Takes the attribute out of the tokens. The expression in it, or nothing when there is no attribute.
Result<std::optional<dialect::ast::Expr>, LoweringError> take_bound(std::vector<lexer::Token>& tokens);

// The value of an expression of whole numbers and of the stage's global constants, otherwise nothing.
std::optional<std::int64_t> constant_value(const dialect::ast::Expr& expr, const dialect::ast::Module& stage);

}  // namespace xlat::point_geometry
