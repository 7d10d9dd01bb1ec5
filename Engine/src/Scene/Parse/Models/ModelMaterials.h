// The materials that the meshes of puppets and models name, and those that draw them into shadow maps.
#pragma once

#include <optional>
#include <string_view>

#include "Scene/Parse/wpscene/WPMaterial.h"

namespace zadaradud {

namespace fs {
class VFS;
}

// The path starts below "/assets/". Nothing when there is no such material.
std::optional<wpscene::WPMaterial> ReadPuppetMaterial(const fs::VFS& vfs, std::string_view path);
// The same, but solid: it hides its back and what lies behind it, unless it says otherwise.
std::optional<wpscene::WPMaterial> ReadModelMaterial(const fs::VFS& vfs, std::string_view path);

// Bends like the source, and is cut out like it. A fragment shader names the shader for this in a comment,
// "[PASS] shadow NAME"; without one it is "shadowcaster".
std::optional<wpscene::WPMaterial> ShadowCasterMaterial(const fs::VFS& vfs, const wpscene::WPMaterial& source);

}  // namespace zadaradud
