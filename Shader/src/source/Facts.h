// What the tokens of a stage say without being parsed: which brackets belong together, what a function's parameters
// are. Tolerates any input: what cannot be read gives an absent answer. Used by the item scanner.
#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "source/Lexer.h"

namespace xlat::facts {

using Tokens = std::span<const lexer::Token>;

// An annotation or a directive: it ends with its line, and belongs to no declaration.
bool is_whole_line(const lexer::Token& token);

constexpr std::uint32_t kNoCloser = std::numeric_limits<std::uint32_t>::max();

// For every `(`, `[` and `{` the index of the token that closes it; kNoCloser for an open one and for other tokens.
// The three kinds ignore each other, so that a stray bracket spoils only its own kind.
std::vector<std::uint32_t> delimiter_table(Tokens tokens);

// Tokens from `first` up to `end`, by index.
struct Segment {
  std::size_t first = 0;
  std::size_t end = 0;
  bool operator==(const Segment&) const = default;
};

// The parts of a list between its own commas. Never none; the last one may be empty.
std::vector<Segment> top_level_segments(Tokens tokens, std::size_t first, std::size_t end);

struct ParameterFact {
  std::string_view type_name;
  std::optional<std::string_view> name;
  std::optional<std::string_view> array_name;  // the name again, when it is declared as `name[4]` or `name[COUNT]`
  std::size_t span_start = 0;                  // bytes of the stage's text
  std::size_t span_end = 0;
  std::size_t first_token = 0;
  std::size_t end_token = 0;
};

// The parameters between the parentheses that stand at `open` and `close`.
std::vector<ParameterFact> parameter_facts(Tokens tokens, std::size_t open, std::size_t close);

// The plain number that follows `key =` in a layout list.
std::optional<std::uint32_t> layout_field(Tokens tokens, std::size_t first, std::size_t end, std::string_view key);

// A number written with digits only.
std::optional<std::uint32_t> plain_unsigned(std::string_view text);

}  // namespace xlat::facts
