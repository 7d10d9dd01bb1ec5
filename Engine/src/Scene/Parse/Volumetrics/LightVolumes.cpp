#include "Scene/Parse/Volumetrics/LightVolumes.h"

#include <cmath>
#include <cstdint>
#include <numbers>
#include <vector>

#include "Scene/SceneLight.h"

namespace zadaradud {
namespace {

using std::numbers::pi;

struct Shape {
  std::vector<Vector3d> points;
  std::vector<int> corners;  // three to a triangle
};

Shape Sphere() {
  constexpr int kSteps = 24, kRow = kSteps + 1;
  Shape sphere;
  for (int i = 0; i <= kSteps; ++i) {
    for (int j = 0; j <= kSteps; ++j) {
      const double down = pi * i / kSteps, around = 2 * pi * j / kSteps;
      sphere.points.push_back({std::sin(down) * std::cos(around), std::cos(down), std::sin(down) * std::sin(around)});
      const int a = kRow * i + j;
      if (i < kSteps && j < kSteps)
        sphere.corners.insert(sphere.corners.end(), {a, a + 1, a + kRow, a + 1, a + kRow + 1, a + kRow});
    }
  }
  return sphere;
}

Shape Cone() {
  constexpr int kSides = 32;
  Shape cone{{{0, 0, 0}, {0, 0, 1}}, {}};
  for (int k = 0; k < kSides; ++k) {
    const double angle = 2 * pi * k / kSides;
    for (const double depth : {0, 1}) cone.points.push_back({std::cos(angle), std::sin(angle), depth});
    const int a = 2 * k + 2, b = 2 * ((k + 1) % kSides) + 2;
    cone.corners.insert(cone.corners.end(), {0, a, b, 1, b + 1, a + 1, a, a + 1, b, b, a + 1, b + 1});
  }
  return cone;
}

Shape Cube() {
  return {{{-1, -1, 0}, {1, -1, 0}, {-1, 1, 0}, {1, 1, 0}, {-1, -1, 1}, {1, -1, 1}, {-1, 1, 1}, {1, 1, 1}},
          {0, 1, 2, 1, 3, 2, 4, 6, 5, 5, 6, 7, 0, 4, 1, 1, 4, 5, 2, 3, 6, 3, 7, 6, 0, 2, 4, 2, 6, 4, 1, 5, 3, 3, 5, 7}};
}

}  // namespace

SceneMesh::Submesh MakeLightVolume(const SceneLight& light) {
  const Shape shape = light.kind == LightKind::Point ? Sphere() : light.Has(SceneLight::kUseCookie) ? Cube() : Cone();
  SceneVertexArray vertices({{"a_Position", VertexType::Float3, true}}, shape.points.size());
  for (const Vector3d& point : shape.points) vertices.AddVertex(point.Cast<float>().data);
  const std::vector<std::uint16_t> corners(shape.corners.begin(), shape.corners.end());

  SceneMesh::Submesh volume;
  volume.AddVertexArray(std::move(vertices));
  volume.AddIndexArray(SceneIndexArray(std::span(corners)));
  return volume;
}

}  // namespace zadaradud
