// Limits on what a compiled stage may hold. Drivers, and the writer of the Metal text, take a stage's word for its
// arrays and recurse with its branches, so a downloaded shader must not ask for more than any GPU could run.
#pragma once

#include <optional>
#include <string>

#include "backend/Module.h"

namespace xlat::backend {

// What the stage has too much of, as a text for a person, or nothing.
std::optional<std::string> find_excess(const moduleir::Module& module);

}  // namespace xlat::backend
