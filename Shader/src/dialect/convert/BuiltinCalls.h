// Converts calls of the dialect's own functions (`lerp`, `mul`, `saturate`) and of GLSL's built-ins.
#pragma once

#include <string_view>
#include <vector>

#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

class Converter;

class BuiltinCalls {
 public:
  explicit BuiltinCalls(Converter& converter) : c_(converter) {}

  // A call with converted arguments. A dialect function with a wrong number of them is called as written, untyped.
  T builtin_call(std::string_view name, std::vector<T> args, ast::Span at);

 private:
  T classed_call(std::string_view name, std::vector<T> args, ast::Span at);

  T mul(T&& a, T&& b, ast::Span at);
  T fmod(std::vector<T> args, ast::Span at);
  T modf_call(T&& input, T&& output, ast::Span at);
  T clip_call(T&& value, ast::Span at);
  T compare_call(std::vector<T> args, ast::Span at);

  Converter& c_;
};

}  // namespace xlat::dialect::convert
