// How messages show a text that a shader author or the host supplied. Pure functions, any thread.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace xlat::text {

// A tab becomes a space, a line feed stays, every other control character becomes "?".
std::string sanitize(std::string_view text);

// The first 120 characters, on one line, between backticks.
std::string quote(std::string_view text);

// The bytes of the UTF-8 character at `offset`; a byte that begins none counts as a character of its own.
std::size_t character_size(std::string_view text, std::size_t offset);

// How many characters the text has, and its first `count` of them.
std::size_t character_count(std::string_view text);
std::string_view first_characters(std::string_view text, std::size_t count);

}  // namespace xlat::text
