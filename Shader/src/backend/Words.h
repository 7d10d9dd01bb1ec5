// The words of a GLSL text, for checks that must come before any parser.
#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

namespace xlat::backend {

// Moves `at` to the next character that is neither white space nor part of a comment.
void skip_blanks_and_comments(std::string_view text, std::size_t& at);

// Names and numbers, and each of the characters in `marks`; everything else is left out.
std::vector<std::string_view> words_of(std::string_view text, std::string_view marks);

}  // namespace xlat::backend
