// The closed shapes that the glow of a light lies in, in the light's own space.
#pragma once

#include "Scene/SceneMesh.h"

namespace zadaradud {

struct SceneLight;

// A sphere of radius 1 for a point light. For a spot light, what its projection makes of its cone: a cylinder of radius
// 1 from depth 0 to 1, or a box when it shines through a cookie.
SceneMesh::Submesh MakeLightVolume(const SceneLight& light);

}  // namespace zadaradud
