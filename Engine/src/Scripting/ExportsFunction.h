#pragma once

#include <string_view>

namespace zadaradud {

// Whether a script exports a function declaration of that name. Reads the text only, comments and strings included.
bool ExportsFunction(std::string_view script, std::string_view name);

}  // namespace zadaradud
