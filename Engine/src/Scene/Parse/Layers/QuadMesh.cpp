#include "Scene/Parse/Layers/QuadMesh.h"

#include <cstdint>

namespace zadaradud {

QuadPositions QuadAround(const Vector2f& half) {
  const float w = half.x(), h = half.y();
  return {-w, -h, 0, -w, h, 0, w, -h, 0, w, h, 0};
}

SceneMesh::Submesh MakeQuad(const QuadPositions& positions, const QuadCoordinates& coordinates) {
  SceneVertexArray vertices({{"a_Position", VertexType::Float3, true}, {"a_TexCoord", VertexType::Float2, true}}, 4);
  std::array<float, 32> floats{};
  for (std::size_t corner = 0; corner < 4; ++corner) {
    float* vertex = &floats[corner * 8];
    for (std::size_t i = 0; i < 3; ++i) vertex[i] = positions[corner * 3 + i];
    for (std::size_t i = 0; i < 2; ++i) vertex[4 + i] = coordinates[corner * 2 + i];
  }
  vertices.SetVertexs(0, floats);

  constexpr std::array<std::uint16_t, 6> kTriangles{0, 2, 1, 1, 2, 3};
  SceneMesh::Submesh quad;
  quad.AddVertexArray(std::move(vertices));
  quad.AddIndexArray(SceneIndexArray(kTriangles));
  return quad;
}

std::shared_ptr<SceneMesh> MakeQuadMesh(const QuadPositions& positions, const QuadCoordinates& coordinates,
                                        MeshUpdate update) {
  auto mesh = std::make_shared<SceneMesh>(update);
  mesh->submeshes->push_back(MakeQuad(positions, coordinates));
  return mesh;
}

}  // namespace zadaradud
