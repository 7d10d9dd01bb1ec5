// GLSL's generic built-ins want arguments of one shape: `pow(vec3, vec3)`. The dialect lets a shader mix scalars and
// vectors of any width and kind, so the arguments are brought into shape first.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "dialect/Builtins.h"
#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

// What a scalar becomes when another argument is a vector.
enum class Pos : std::uint8_t {
  Widened,       // a vector as well
  Kept,          // it stays a scalar
  KeptTogether,  // it stays one when all such arguments are scalars
};

// One for each argument of a function of this class, one of the first nine. Empty when it doesn't take so many.
std::span<const Pos> positions(builtins::Class rule, std::size_t argument_count);

struct Shaped {
  std::vector<T> args;
  ty::Ty result;  // of a function that returns what it is given; unknown when the arguments could not be shaped
};
Shaped shape_args(builtins::Class rule, std::vector<T> args);

}  // namespace xlat::dialect::convert
