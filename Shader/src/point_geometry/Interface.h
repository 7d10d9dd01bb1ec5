// The variables through which the two stages of point geometry speak to each other and to the fragment stage.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "base/Result.h"
#include "dialect/Ast.h"
#include "point_geometry/PointGeometry.h"

namespace xlat::point_geometry {

struct Field {
  std::string name;
  std::string type;  // of numbers, and no array

  bool is_position() const { return name == "gl_Position"; }
  std::string_view member() const;  // in a record
  std::string initial_value() const;
};

// What the stage declares with one of these words.
Result<std::vector<Field>, LoweringError> interface_of(const dialect::ast::Module& stage,
                                                       std::initializer_list<std::string_view> words);

// The text of a record with these fields.
std::string structure(std::string_view name, const std::vector<Field>& fields);

}  // namespace xlat::point_geometry
