// Texts from bytes that may be in any encoding: names of files, and what stands in them.
#pragma once

#include <string>
#include <string_view>

namespace dispatch {

// Valid UTF-8 comes back as it is; whatever is not becomes U+FFFD.
std::string asUtf8(std::string_view bytes);

}  // namespace dispatch
