#pragma once

#include <memory>

#include "Utils/Linalg.h"

namespace zadaradud {

class SceneMesh;

// A copy of the mesh with every vertex moved away from the middle of them all by the factors for x and y. It has the
// same materials. To the renderer it is a later revision of the mesh, whose place at the node it can take. Null for a
// mesh without positions.
std::shared_ptr<SceneMesh> StretchMesh(const SceneMesh& mesh, const Vector2f& factor);

}  // namespace zadaradud
