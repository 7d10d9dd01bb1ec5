#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "Scene/MetalRender/Draws/PreparedPass.h"
#include "Scene/MetalRender/Passes/ScenePassDescription.h"

namespace zadaradud::metal {

// Puts a submesh into GPU memory. None, with a text for a person, when it has nothing to draw or memory is short.
std::shared_ptr<DrawGeometry> MakeDrawGeometry(gpu::Device& device, const SceneMesh& mesh,
                                               const SceneMesh::Submesh& submesh, std::string& error);

// Of all that is put into GPU memory for a submesh that is never uploaded again.
std::uint64_t StaticGeometryHash(const SceneMesh::Submesh& submesh);

// Which parts of a submesh are uploaded again while the scene runs.
bool HasDynamicVertices(const SceneMesh& mesh, const SceneMesh::Submesh& submesh);
bool HasDynamicIndices(const SceneMesh& mesh, const SceneMesh::Submesh& submesh);

// How much of the submesh a draw shows now. False when that is more than a draw can address.
bool CountDrawn(const SceneMesh::Submesh& submesh, PreparedPass& pass);

// Brings this frame's copy of a mesh that changes up to date. Once per frame and draw, before anything is encoded.
// False, with a text for a person, when the mesh is no longer what was prepared; the pass then still has all it had.
bool UploadDynamicMesh(gpu::Device& device, const ScenePassDescription& description, PreparedPass& pass,
                       std::size_t frameSlot, std::string& error);

// In place of ZORVANE_PARTICLE_UPLOAD_DELTA, for the whole process. Gives what held before.
bool SetDynamicUploadDeltaForTests(bool on);

}  // namespace zadaradud::metal
