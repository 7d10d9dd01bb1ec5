// The fixed vocabulary of the dialect: its own functions, the GLSL functions that it refuses or that the converter
// knows how to shape, and the types of the gl_ variables. The converter asks it about every name a shader calls.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "dialect/Ty.h"

namespace xlat::dialect::builtins {

// What a GLSL built-in does to its arguments. The first nine are also the shaping rules of its arguments.
enum class Class : std::uint8_t {
  OneFloating,     // sin(x): one argument, scalar or vector
  OneSigned,       // abs(x): the same, and integers stay integers
  TwoAlike,        // pow(x, y): two arguments of one shape
  MinMax,          // min(x, y): integers stay, y may be a scalar
  Mod,             // mod(x, y): y may be a scalar
  Step,            // step(edge, x): edge may be a scalar
  Smoothstep,      // smoothstep(low, high, x): low and high may be scalars
  Clamp,           // clamp(x, low, high): integers stay, low and high may be scalars
  Mix,             // mix(x, y, a): a may be a scalar
  Measure,         // dot, length, distance: a float
  Cross,           // a vec3
  MatrixFunction,  // transpose, determinant
  Test,            // any, all, isnan, isinf: a bool or a vector of them
  Texture,         // GLSL's own texture functions
  AsWritten,       // modf, frexp, ldexp, refract, faceforward
};

// Whether the dialect has a function of this name that GLSL lacks or spells differently.
bool is_dialect_call(std::string_view name);

// Why the dialect refuses this GLSL built-in, or nothing when it doesn't.
std::optional<std::string> we_refused_call(std::string_view name, std::size_t argument_count);

// Whether GLSL has a function of this name, whatever the dialect thinks of it.
bool is_glsl_function(std::string_view name);

// The type of a gl_ variable that a stage may use.
std::optional<ty::Ty> builtin_variable(std::string_view name);

std::optional<Class> class_of(std::string_view name);

}  // namespace xlat::dialect::builtins
