// Changes unconverted statements so that they mean the same with other variables.
#pragma once

#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "base/TextMap.h"
#include "dialect/Ast.h"

namespace xlat::dialect::convert {

// Gives variables from outside a function body new names, all at the same time: { a: b, b: a } swaps the two. A name
// that a local has taken over stays that local's. A local that would catch one of the new names gets another one, made
// of `local_prefix` and its name; no name of the shader may begin with that.
void substitute_block(std::vector<ast::Stmt>& body, const TextMap<std::string>& names, std::string_view local_prefix);

// The names of the variables that the statements assign to, increment or decrement. Views into the statements.
std::unordered_set<std::string_view> written_variables(const std::vector<ast::Stmt>& stmts);

}  // namespace xlat::dialect::convert
