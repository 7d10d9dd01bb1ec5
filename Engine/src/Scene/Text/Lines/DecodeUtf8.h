#pragma once

#include <string>
#include <string_view>

namespace zadaradud {

// A byte that begins no whole sequence becomes U+FFFD. What a whole sequence says is taken as it is.
std::u32string DecodeUtf8(std::string_view bytes);

}  // namespace zadaradud
