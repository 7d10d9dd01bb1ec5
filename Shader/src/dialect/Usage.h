// How a stage uses one of its global variables. Legalization asks it about a varying whose type differs between the
// stages, to see which of the two types both can live with. Any thread.
#pragma once

#include <cstdint>
#include <string_view>

#include "dialect/Ast.h"

namespace xlat::dialect::usage {

struct UseFacts {
  bool written = false;         // assigned as a whole, by a plain `=`
  bool read = false;            // its bare name stands anywhere else
  std::uint8_t components = 0;  // how many of its first components the members taken from it reach

  bool operator==(const UseFacts&) const = default;
};

// Reads the stage as it was parsed: `module` must not be converted yet. Walks all of it for every name.
UseFacts use_facts(const ast::Module& module, std::string_view name);

}  // namespace xlat::dialect::usage
