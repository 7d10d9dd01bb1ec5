// The matrices that shaders place, project and light what they draw with.
#pragma once

#include <optional>

#include "Scene/Parse/Uniforms/UniformDraw.h"

namespace zadaradud {

// The camera that the draw's picture is taken with: a compose layer's pass shows the scene as the main camera sees it.
const SceneCamera& ViewCamera(const UniformDraw& draw);

void SendCameraMatrices(const UniformDraw& draw, const Matrix4d& viewProjection);
// The parallax moves the model.
void SendModelMatrices(const UniformDraw& draw, const Matrix4d& viewProjection, const Vector2d& parallax);
// Where the layer of an effect's pass lies in the scene, so that effects can follow it.
void SendLayerMatrices(const UniformDraw& draw);
// After the others, because it replaces some of them.
void SendVolumetricLight(const UniformDraw& draw);

const Matrix4d& ViewProjection(const UniformDraw& draw);

}  // namespace zadaradud
