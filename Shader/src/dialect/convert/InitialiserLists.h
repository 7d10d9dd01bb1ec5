// Initialisers like `{a, b}`: GLSL takes them in declarations only, so one that moves into `main` needs another form.
#pragma once

#include <cstddef>
#include <vector>

#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

// A converted initialiser as an expression: `{a, b}` for a float[2] becomes `float[2](a, b)`. Anything but a list
// stays as it is, and so does a list for a type that has no name.
ast::Expr as_expression(ast::Expr init, const ty::Ty& ty, const std::vector<StructInfo>& structs);

// How many elements a list holds, then how many its first element holds, and so on: the sizes that it gives to `[][]`.
std::vector<std::size_t> list_sizes(const ast::Expr& init);

// Fills in the sizes that a declaration of one variable leaves to its initialiser.
void write_sizes(ast::VarDecl& decl, const std::vector<std::size_t>& sizes);

}  // namespace xlat::dialect::convert
