// Turns a parsed stage of the dialect into GLSL 450, or says everything that the dialect refuses in it.
#pragma once

#include <vector>

#include "base/Diagnostic.h"
#include "base/Result.h"
#include "dialect/Ast.h"
#include "dialect/convert/Names.h"
#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

struct Converted {
  std::vector<ast::Item> items;
  Renames renames;
};

// `identifiers` come from collect_identifiers() and the stage's tokens.
Result<Converted, diagnostic::Diagnostics> convert(ast::Module module, Identifiers identifiers, Settings settings);

}  // namespace xlat::dialect::convert
