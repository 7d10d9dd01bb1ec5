#pragma once

#include <optional>
#include <string_view>

#include "Scene/Parse/wpscene/WPMaterial.h"

namespace zadaradud {

namespace fs {
class VFS;
}

// Reads "/assets/materials/util/<name>.json", a material of the engine's own passes. Nothing when the file is missing,
// is no JSON or has no pass with a shader; the first two are logged.
std::optional<wpscene::WPMaterial> ReadUtilityMaterial(const fs::VFS& vfs, std::string_view name);

}  // namespace zadaradud
