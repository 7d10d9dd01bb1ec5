// How deeply a text nests, measured in one pass before the shader-language library sees it: its parser recurses with
// the nesting, and a downloaded shader must not exhaust the stack.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace xlat::backend::depth {

constexpr std::uint32_t kStackLimit = 128;
constexpr std::uint32_t kStructLimit = 64;

// Brackets, chained operators and statements without braces, weighed by what they cost the parser.
std::uint32_t stack_cost(std::string_view text);

// How many structures lie within one another.
std::uint32_t struct_depth(std::string_view text);

// The rest is about texts that nest little and still take the library minutes, or the stack.
constexpr std::size_t kTextLimit = 128 * 1024;
constexpr std::uint32_t kChainLimit = 4096;
constexpr std::uint32_t kStructSizeLimit = 65536;

// The longest row of values between commas. Each index behind an index counts like a row of its own.
std::uint32_t longest_chain(std::string_view text);

// The members of the largest structure, with those of the structures in it.
std::uint32_t struct_size(std::string_view text);

}  // namespace xlat::backend::depth
