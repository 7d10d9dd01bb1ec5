#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Utils/StringMap.h"

namespace zadaradud::render {

// One pass as the planner sees it.
struct ElisionPassDesc {
  enum class Kind : std::uint8_t {
    Draw,
    Copy,
    Clear,
    Output,  // not a pass: what is shown once the frame is done
  };

  Kind kind = Kind::Draw;
  std::string target;
  std::vector<std::string> reads;  // a copy's only one is its source
  bool aliasable = false;          // a copy's two ends agree in size, levels and format
  bool noAlias = false;            // and yet its destination must have a texture of its own
};

enum class CopyPlan : std::uint8_t {
  Keep = 0,
  Drop = 1,   // nobody looks at the copy
  Alias = 2,  // the destination's name can stand for the source
};

// One answer for each pass, given in the order in which they run.
std::vector<CopyPlan> PlanCopyElision(std::span<const ElisionPassDesc> passes);

// From a copy's destination to its source.
using CopyAliases = StringMap<std::string>;

// The name whose texture holds the content of `name`. Valid as long as both arguments are.
std::string_view ResolveCopyAliasKey(const CopyAliases& aliases, std::string_view name);

}  // namespace zadaradud::render
