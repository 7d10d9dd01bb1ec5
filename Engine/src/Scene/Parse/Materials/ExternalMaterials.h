#pragma once

#include <nlohmann/json_fwd.hpp>

namespace zadaradud {

namespace fs {
class VFS;
}

// A copy of a document's objects in which those that show a picture also hold its material and model, in a list under
// "__external". For questions about everything that a scene refers to; builders read the objects as they are.
nlohmann::json WithExternalMaterials(const nlohmann::json& objects, const fs::VFS& vfs);

// Whether any material among them reads the planar reflection.
bool DeclaresReflectionTexture(const nlohmann::json& value);

}  // namespace zadaradud
