#pragma once

#include "Utils/Linalg.h"

namespace zadaradud {

class SceneNode;

// Puts the node at the eye, so that a camera on it looks at the centre. Where the three give no direction, it looks
// along the negative Z axis, or picks an upward direction.
void PlaceCameraNode(SceneNode& node, const Vector3d& eye, const Vector3d& center, const Vector3d& up);

}  // namespace zadaradud
