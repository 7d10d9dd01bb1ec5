// What a stage's SPIR-V still needs before the GPU layer can draw with it. Each edit takes the words and gives them
// back.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "backend/Module.h"
#include "documents/Request.h"

namespace xlat::spirv {

using Words = std::vector<std::uint32_t>;

// Gives every variable that starts undefined the value zero, as authors expect it, and so that a pixel never depends on
// what was drawn before.
Words zero_variables(const Words& words);

// Lets the remainder of integers have the sign of the dividend, as the dialect's has. GLSL leaves it open, and the
// library takes the divisor's.
Words sign_remainders(Words words);

struct GpuBinding {
  moduleir::Id variable = 0;
  std::uint32_t binding = 0;
};

// Each stage has a descriptor set of its own: 0 for vertex, 1 for fragment.
std::uint32_t descriptor_set(request::StageKind stage);

// Moves each of the variables to its binding in the stage's set.
Words move_bindings(Words words, request::StageKind stage, std::span<const GpuBinding> bindings);

// A GPU has 32 locations of four components between the stages, and built-in outputs take some of them. Varyings in the
// last two and beyond move into components that others leave free. Both stages of a program come to the same places
// without knowing of each other, because the vertex stage lists what the fragment stage reads first. Nothing when a
// varying finds no place.
std::optional<Words> pack_varyings(const Words& words, request::StageKind stage);

}  // namespace xlat::spirv
