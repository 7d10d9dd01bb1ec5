// The code that `#require LightingV1` stands for: the uniforms of the scene's lights and PerformLighting_V1, which
// sums what each of them adds. The shader brings the functions that it calls.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "preprocess/MacroTable.h"

namespace xlat::preprocess::lighting {

// What the host's macros say about the scene. At most 15 lights of a kind, and 3 of each with a shadow or a cookie.
struct LightCounts {
  unsigned point = 0;
  unsigned spot = 0;
  unsigned tube = 0;
  unsigned directional = 0;
  unsigned point_shadow = 0;
  unsigned spot_shadow = 0;
  unsigned spot_cookie = 0;
  unsigned spot_shadow_cookie = 0;
  unsigned directional_shadow = 0;
  bool shadow_mapping = false;

  bool operator==(const LightCounts&) const = default;
};

bool lighting_enabled(const MacroTable& macros);
unsigned count_of(const MacroTable& macros, std::string_view name);
LightCounts light_counts(const MacroTable& macros);

// The lines, without their line ends.
std::vector<std::string> lighting_block(const LightCounts& counts);

}  // namespace xlat::preprocess::lighting
