// The macros that a stage defines before anything else, in the order of their definitions.
#pragma once

#include <cstddef>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/TextMap.h"

namespace xlat::preprocess {

struct MacroFact {
  std::string name;
  std::optional<std::string> value;  // none for an empty body and for a function-like macro
  bool operator==(const MacroFact&) const = default;
};

class MacroFacts {
 public:
  // A name that is defined again moves to the end.
  void define(std::string_view name, std::optional<std::string> value);
  void undefine(std::string_view name);

  std::vector<MacroFact> list() const;

 private:
  std::map<std::size_t, MacroFact> facts_;  // by the number of the definition
  TextMap<std::size_t> numbers_;
  std::size_t definitions_ = 0;
};

}  // namespace xlat::preprocess
