// Converts calls of the dialect's own functions (`lerp`, `mul`, `saturate`) and of GLSL's built-ins, whose arguments
// the dialect lets a shader mix more freely than GLSL does.
#pragma once

#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "dialect/Builtins.h"
#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

class Converter;

class BuiltinCalls {
 public:
  explicit BuiltinCalls(Converter& converter) : c_(converter) {}

  // A call with converted arguments. A dialect function with a wrong number of them is called as written, untyped.
  T builtin_call(std::string_view name, std::vector<T> args, ast::Span at);

 private:
  T shaped(std::string_view glsl_name, builtins::Class rule, std::vector<T> args, ast::Span at);
  T classed_call(std::string_view name, std::vector<T> args, ast::Span at);
  T mul(T a, T b, ast::Span at);
  T modf_call(T input, T output, ast::Span at);
  T bit_cast(std::string_view name, T value, ast::Span at);
  T bit_count(std::string_view name, T value, ast::Span at);
  T compare_call(std::vector<T> args, ast::Span at);
  T clip_call(T value, ast::Span at);

  Converter& c_;
};

// One argument position of a shaping rule.
struct Pos {
  bool scalar_allowed = false;  // a scalar may stay one beside vectors
  int group = 0;                // positions of one group are all scalars or all vectors; 0 is no group
};

// The positions of a rule, one of the first nine classes; nothing when it doesn't take this many arguments.
std::optional<std::vector<Pos>> positions(builtins::Class rule, std::size_t argument_count);

// The arguments as GLSL wants them for this rule, and the type of the result.
std::pair<std::vector<T>, ty::Ty> shape_args(builtins::Class rule, std::vector<T> args);

}  // namespace xlat::dialect::convert
