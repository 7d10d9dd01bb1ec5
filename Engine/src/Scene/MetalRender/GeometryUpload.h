#pragma once

#include <cstddef>
#include <string>

#include "Scene/MetalRender/PreparedPass.h"
#include "Scene/MetalRender/ScenePassDescription.h"

namespace zadaradud::metal {

// Brings this frame's copy of a mesh that changes up to date. Once per frame and draw, before anything is encoded.
// False, with a text for a person, when the mesh is no longer what was prepared; the pass then still has all it had.
bool UploadDynamicMesh(gpu::Device& device, const ScenePassDescription& description, PreparedPass& pass,
                       std::size_t frameSlot, std::string& error);

}  // namespace zadaradud::metal
