// Three exact statements about a stage, made only when its code shows them without doubt. The renderer leaves out work
// on their strength, so in every other case there is no statement.
#pragma once

#include <optional>

#include "backend/Module.h"
#include "documents/Reflection.h"
#include "reflect/InputNames.h"

namespace xlat::reflect::coverage {

// The clip position of a vertex stage, when it is an input's x, y and z with w = 1, multiplied by at most one matrix.
std::optional<reflection::PositionSource> vertex_position(const moduleir::Module& module,
                                                          const moduleir::EntryPoint& entry, const InputNames& names);

// Whether a fragment stage discards nothing and writes a colour of four floats at location 0.
bool fragment_always_writes(const moduleir::Module& module);

// The colour at location 0, when at least its alpha is a product of constants and uniforms.
std::optional<reflection::FragmentColour> fragment_colour(const moduleir::Module& module,
                                                          const moduleir::EntryPoint& entry);

}  // namespace xlat::reflect::coverage
