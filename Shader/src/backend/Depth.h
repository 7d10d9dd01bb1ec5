// How deeply a text nests, measured in one pass before the shader-language library sees it: its parser recurses with
// the nesting, and a downloaded shader must not exhaust the stack.
#pragma once

#include <cstdint>
#include <string_view>

namespace xlat::backend::depth {

constexpr std::uint32_t kStackLimit = 128;
constexpr std::uint32_t kStructLimit = 64;

// Brackets, chained operators and statements without braces, weighed by what they cost the parser.
std::uint32_t stack_cost(std::string_view text);

// How many structures lie within one another.
std::uint32_t struct_depth(std::string_view text);

}  // namespace xlat::backend::depth
