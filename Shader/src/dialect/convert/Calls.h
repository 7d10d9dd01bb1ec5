// Decides what a called name means: a structure, one of the shader's functions, a built-in, or something refused.
#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

class Converter;

class Calls {
 public:
  explicit Calls(Converter& converter) : c_(converter) {}

  // Converts a call and its arguments. Never fails: what it refuses, or doesn't know, it calls as written.
  T named_call(std::string_view name, std::vector<ast::Expr> args, ast::Span at);

 private:
  bool has_overload(std::string_view name, std::size_t argument_count) const;
  bool may_choose(std::string_view name, std::size_t argument_count, ast::Span at);
  ty::Ty common_return(std::string_view name) const;

  Converter& c_;
  std::size_t comparisons_ = 0;  // that the choices among overloads may have taken so far
};

}  // namespace xlat::dialect::convert
