// Makes the copies of functions with array or sampler parameters: one for each set of globals that is passed to them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

class Converter;

class Specialisation {
 public:
  explicit Specialisation(Converter& converter) : c_(converter) {}

  // Calls the copy of a function of State::specials for these arguments, making it when it is the first such call.
  T specialise_call(std::uint32_t function, std::vector<T> args, ast::Span at);

 private:
  std::string make_variant(std::uint32_t function, std::vector<std::string> globals, ast::Span at);

  Converter& c_;
  std::size_t nested_ = 0;  // copies being made right now, one inside the other
  std::size_t made_ = 0;
};

// Whether the statements assign to the variable, or increment or decrement it.
bool writes(const std::vector<ast::Stmt>& stmts, std::string_view name);

// Renames a variable from outside the statements in all of them, but not where a local of that name hides it.
void substitute_block(std::vector<ast::Stmt>& stmts, std::string_view name, std::string_view replacement);

}  // namespace xlat::dialect::convert
