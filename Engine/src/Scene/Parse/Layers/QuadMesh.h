#pragma once

#include <array>
#include <memory>

#include "Scene/SceneMesh.h"
#include "Utils/Linalg.h"

namespace zadaradud {

// Corners in the order bottom left, top left, bottom right, top right; x, y, z and u, v of each.
using QuadPositions = std::array<float, 12>;
using QuadCoordinates = std::array<float, 8>;

// What covers a whole target in clip space.
inline constexpr QuadPositions kFullQuadPositions{-1, -1, 0, -1, 1, 0, 1, -1, 0, 1, 1, 0};
inline constexpr QuadCoordinates kFullQuadCoordinates{0, 1, 0, 0, 1, 1, 1, 0};

// Around the origin, by half its width and height.
QuadPositions QuadAround(const Vector2f& half);

SceneMesh::Submesh MakeQuad(const QuadPositions& positions, const QuadCoordinates& coordinates);
std::shared_ptr<SceneMesh> MakeQuadMesh(const QuadPositions& positions, const QuadCoordinates& coordinates,
                                        MeshUpdate update);

}  // namespace zadaradud
