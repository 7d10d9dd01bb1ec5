// Turns a parsed stage of the dialect into GLSL 450, or says everything that the dialect refuses in it.
#pragma once

#include <vector>

#include "Diagnostic.h"
#include "Result.h"
#include "dialect/Ast.h"
#include "dialect/convert/Names.h"
#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

struct Converted {
  std::vector<ast::Item> items;
  Renames renames;
};

// `identifiers` are the names that the stage uses, from collect_identifiers().
Result<Converted, diagnostic::Diagnostics> convert(ast::Module module, Identifiers identifiers, Settings settings);

}  // namespace xlat::dialect::convert
