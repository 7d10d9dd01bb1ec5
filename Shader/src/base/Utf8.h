// Whether bytes from outside are text.
#pragma once

#include <cstddef>
#include <string_view>

namespace xlat::utf8 {

// The length of the longest beginning that is valid UTF-8 and cuts no character. Any thread.
std::size_t valid_prefix(std::string_view bytes);

}  // namespace xlat::utf8
