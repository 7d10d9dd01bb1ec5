// How lights see the scene. A light stands at its node, shines along the node's X axis, and its picture is upright
// along the node's Y axis. All pictures are square. Depth is reversed, 1 near and 0 far, unless said otherwise.
//
// `flat` is true for scenes whose unit is the pixel: their lights see nothing nearer than 1.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "Utils/Linalg.h"

namespace zadaradud {

struct SceneLight;

inline constexpr std::size_t kPointFaces = 6;  // +X, -X, +Y, -Y, +Z, -Z
inline constexpr std::size_t kCascades = 3;

Matrix4d ReversedPerspective(double fovDegrees, double nearZ, double farZ);

// Turns reversed depth into forward depth, and back.
Matrix4d WithDepthTurned(Matrix4d projection);

// A cone too narrow or too wide for any picture counts as the nearest one that has a picture.
Matrix4d SpotViewProjection(const SceneLight& light, bool flat);
Matrix4d SceneVolumeProjection(const SceneLight& light, bool flat);  // the same with forward depth

// Of one face, without its view. Faces see a little more than 90 degrees, so that filters find texels at their edges.
Matrix4d ScenePointShadowProjection(const SceneLight& light, bool flat, int quality);
// What shaders need of it to find the depth of a point.
Vector4f PointDepthTerms(const Matrix4d& projection);
Matrix4d PointFaceView(const SceneLight& light, std::size_t face);

struct CascadeViewer {
  Vector3d position;
  Vector3d direction{0, 0, -1};
};

// Boxes in front of the viewer, each larger than the one before. They move in whole texels of their tiles, so that
// shadows do not crawl when the viewer moves.
std::array<Matrix4d, kCascades> CascadeViewProjections(const SceneLight& light, const CascadeViewer& viewer,
                                                       std::uint32_t tileSize, bool flat);

}  // namespace zadaradud
