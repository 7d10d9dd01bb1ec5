// Shared includes bring functions that a stage never calls and could not even compile: a `discard` in a vertex stage,
// calls of functions that only another effect defines.
#pragma once

#include <vector>

#include "dialect/Ast.h"

namespace xlat::legalize {

struct Dropped {
  bool had_discard = false;
};

// Takes out the functions that `main` cannot reach. Without a `main`, all stay.
Dropped drop_unreachable(std::vector<dialect::ast::Item>& items);

}  // namespace xlat::legalize
