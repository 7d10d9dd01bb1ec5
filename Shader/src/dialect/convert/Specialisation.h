// Makes the copies of functions with array or sampler parameters: one for each set of globals that is passed to them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

class Converter;

class Specialisation {
 public:
  explicit Specialisation(Converter& converter) : c_(converter) {}

  // Calls the copy of a function of State::specials for these arguments.
  T specialise_call(std::uint32_t function, std::vector<T> args, ast::Span at);

  // Converts the copies that were called since the last time, and those that they call in turn, into
  // State::extra_items. Called between the items of a stage: however copies call each other, none is converted inside
  // another one.
  void make_copies();

 private:
  struct Copy {
    std::uint32_t function;            // index into State::functions
    std::vector<std::string> globals;  // source names, one for each of Special::positions
    std::string name;
    std::vector<std::size_t> calls;          // other copies
    std::optional<ast::Function> converted;  // until it has its place in the output
  };

  // The copy for these globals, a new one when it is the first such call; nothing when the stage has too many.
  std::optional<std::size_t> copy_for(std::uint32_t function, std::vector<std::string> globals);
  ast::Function unconverted(const Copy& copy) const;
  void place(std::size_t copy);

  Converter& c_;
  std::vector<Copy> copies_;
  std::map<std::pair<std::uint32_t, std::vector<std::string>>, std::size_t> index_;
  std::size_t made_ = 0;                // so many of them are converted
  std::optional<std::size_t> current_;  // the one that is being converted
  std::size_t text_size_ = 0;           // of all copies together, as source
};

}  // namespace xlat::dialect::convert
