// The names of one conversion: which the shader uses, how its own names are printed where GLSL reserves them, and new
// ones that collide with nothing.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "base/TextMap.h"
#include "source/Lexer.h"

namespace xlat::dialect::convert {

// The names of a stage that a generated name could collide with: those with "_zv" in them, as all generated ones have.
// Never write its order into an output.
using Identifiers = std::unordered_set<std::string, TextHash, std::equal_to<>>;

Identifiers collect_identifiers(std::string_view source, const std::vector<lexer::Token>& tokens);

// Printed name to source name, for the names that differ.
using Renames = std::map<std::string, std::string, std::less<>>;

class Names {
 public:
  explicit Names(Identifiers used);

  // What every generated name begins with: "_zv_", or "_zv1_" and so on when the shader has such names itself.
  const std::string& prefix() const { return prefix_; }

  // How a variable or function of the source is printed: as it is, or with the ending "_zv" where GLSL has a word or a
  // function of this name. Always the same for one name, and never what another name is printed as.
  std::string emit_name(std::string_view name);
  // The same for a field of a structure, which hides no function.
  std::string emit_field(std::string_view name);

  // The way back from a printed name.
  std::string_view source_name(std::string_view emitted) const;

  // The name, with "_" appended until it is free; reserved from now on.
  std::string reserve(std::string name);

  const Renames& renames() const { return renames_; }

 private:
  std::string renamed(std::string_view name);

  Identifiers used_;
  std::string prefix_;
  TextMap<std::string> emitted_;  // of the renamed ones
  Renames renames_;
};

}  // namespace xlat::dialect::convert
