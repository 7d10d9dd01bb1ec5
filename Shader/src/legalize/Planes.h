// Videos whose brightness and colour lie in two textures. A shader that was written for a single one goes on to sample
// it by its name; the calls go through a generated function that reads both and converts the colour.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "legalize/Bindings.h"
#include "legalize/Block.h"

namespace xlat::legalize {

// One slot with such a video that a stage declares.
struct PlanePlan {
  std::string luma;
  std::string chroma;
  std::string chroma_sampler;
  bindings::TextureBinding chroma_binding;
  bool vertex = false;  // the stage samples it
  bool fragment = false;
  std::uint8_t slot = 0;
};

namespace planes {

// The members of the uniform block that the host fills for a slot.
block::ExtraMembers plane_members(std::uint8_t slot);

std::string chroma_declarations(std::uint8_t slot, bindings::TextureBinding binding);

// The functions `plane`, which takes a coordinate, and `conversion`, which it calls.
std::string helper_source(std::uint8_t slot, std::string_view texture, std::string_view plane,
                          std::string_view conversion);

}  // namespace planes
}  // namespace xlat::legalize
