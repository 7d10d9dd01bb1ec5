// Scripts are written as modules, and run as functions: one source is compiled once and started for many layers, each
// with a "thisLayer" of its own. Every line of the source keeps its number on the way.
#pragma once

#include <string>
#include <string_view>

namespace zadaradud {

// Imports become variables that ask the library for the module, and "export" is dropped. What is malformed stays as it
// was written, for the compiler to complain of.
std::string RewriteModule(std::string_view source);

// The function that takes a script's environment, runs its top level and gives its handlers.
std::string WrapScript(std::string_view rewritten);

}  // namespace zadaradud
