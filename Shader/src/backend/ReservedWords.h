// Names that the shader-language library refuses for anything an author declares. The dialect knows fewer words, so
// authors use some of these as names; the converter renames what is in this list.
#pragma once

#include <string_view>

namespace xlat::language {

bool is_reserved_word(std::string_view name);

}  // namespace xlat::language
