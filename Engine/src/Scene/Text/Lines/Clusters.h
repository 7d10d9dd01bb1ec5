// Cuts a text into clusters: what its readers take for one character each, such as a letter with its accents, a
// syllable, a flag, or a family of emoji. They are drawn in one font, and never torn apart.
#pragma once

#include <hb.h>

#include <cstddef>
#include <string_view>
#include <vector>

namespace zadaradud {

struct Cluster {
  std::size_t begin = 0, end = 0;  // in the text
  hb_script_t script = HB_SCRIPT_COMMON;
};

std::vector<Cluster> ClustersOf(std::u32string_view text);

}  // namespace zadaradud
