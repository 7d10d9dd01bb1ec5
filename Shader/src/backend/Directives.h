// The preprocessor lines of a text as the shader-language library will read them, whatever comments and continued lines
// an author hides them behind.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace xlat::backend {

struct Directive {
  std::string name;      // such as "define"
  std::string argument;  // the rest of the line, with single blanks
};

std::vector<Directive> directives_of(std::string_view text);

}  // namespace xlat::backend
