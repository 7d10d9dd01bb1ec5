// Which members of its uniform blocks can change what a stage draws. The renderer keeps a picture as long as none of
// them changes, so a member may be listed needlessly but never be missing.
#pragma once

#include <optional>
#include <set>
#include <string>

#include "backend/Module.h"

namespace xlat::reflect::reads {

// Nothing when the stage does something whose effects are not followed, such as writing to an image.
std::optional<std::set<std::string>> read_members(const moduleir::Module& module, moduleir::Id entry_function);

}  // namespace xlat::reflect::reads
