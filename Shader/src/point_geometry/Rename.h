// Renames what a stage declares, so that two stages fit into one text.
#pragma once

#include <optional>
#include <string>

#include "base/TextMap.h"
#include "dialect/Ast.h"

namespace xlat::point_geometry {

// The member that stands for gl_Position in records.
constexpr const char* kPositionMember = "zv_geometry_position";

struct Renaming {
  TextMap<std::string> names;  // of variables and functions
  TextMap<std::string> types;
  // In the geometry stage: the function that OUT.Append stands for. It also makes IN[0] the only input.
  std::optional<std::string> append;
};

// Works in place; names that are declared locally stay. Returns why the stage cannot be combined with another.
std::optional<std::string> rename(dialect::ast::Module& module, const Renaming& renaming);

}  // namespace xlat::point_geometry
