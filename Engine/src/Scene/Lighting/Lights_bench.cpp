#include <algorithm>
#include <cmath>
#include <eigen3/Eigen/Dense>

#include "Scene/Lighting/PlanarReflection.h"
#include "Scene/Lighting/ShadowPlanning.h"
#include "Scene/Lighting/TestLights.h"
#include "Scene/Lighting/UpdateSceneShadows.h"
#include "Scene/Lighting/UpdateSceneVolumetrics.h"
#include "SideBySide/Allocations.h"
#include "SideBySide/SideBySide.h"

namespace zadaradud {
namespace {

constexpr int kLights = 60, kPerKind = 15, kFrames = 2000;

Vector3f PlaceOf(int light, int frame) {
  return {float(light % 7) + 0.001f * float(frame), float(light % 5), float(light * 37 % 60) - 0.002f * float(frame)};
}

// Three points, six spots and three suns throw shadows; those points and three of the spots glow.
void FillScene(Scene& scene) {
  scene.lightConfig = {kPerKind, kPerKind, kPerKind, kPerKind, 3, 3, 0, 3, 3};
  AddMainCamera(scene, {0, 2, 70});
  for (int i = 0; i < kLights; ++i) {
    const auto kind = static_cast<LightKind>(i / kPerKind);
    const int number = i % kPerKind;
    const bool cookie = kind == LightKind::Spot && number >= 3 && number < 6;
    const bool shadow = cookie || (kind != LightKind::Tube && number < 3);
    SceneLight& light =
        AddLight(scene, kind, (shadow ? SceneLight::kCastShadow : 0u) | (cookie ? SceneLight::kUseCookie : 0u));
    if (i < 2 * kPerKind && number < 3) AddGlow(scene, light);
  }
  PlanSceneShadows(scene, false);
  PrepareSceneReflection(scene, true);
}

struct PlainLights {
  using Matrix = Eigen::Matrix4d;
  using Vector = Eigen::Vector3d;

  static Matrix Perspective(double halfDegrees, double nearZ, double farZ) {
    const double f = 1 / std::tan(halfDegrees * M_PI / 180);
    Matrix m;
    m << f, 0, 0, 0, 0, f, 0, 0, 0, 0, nearZ / (farZ - nearZ), nearZ * farZ / (farZ - nearZ), 0, 0, -1, 0;
    return m;
  }

  static Matrix Look(const Vector& eye, const Vector& direction, const Vector& hint) {
    const Vector forward = direction.normalized(), up = (hint - forward.dot(hint) * forward).normalized();
    Matrix m = Matrix::Identity();
    m.topLeftCorner<3, 3>() << forward.cross(up).transpose(), up.transpose(), -forward.transpose();
    m.topRightCorner<3, 1>() = -m.topLeftCorner<3, 3>() * eye;
    return m;
  }

  Vector column(int light, int index) const { return worlds[light].col(index).head<3>(); }
  Matrix spot(int light) const {
    return Perspective(cone, 0.05, 10) * Look(column(light, 3), column(light, 0), column(light, 1));
  }

  void frame(int number) {
    for (int i = 0; i < kLights; ++i) {
      const Vector3f place = PlaceOf(i, number);
      worlds[i] = root * Eigen::Affine3d(Eigen::Translation3d(place.x(), place.y(), place.z())).matrix();
    }
    Matrix* out = results;
    const Matrix camera = Perspective(cone / 2, 0.01, 1000) * worlds[0].inverse();
    const Matrix mirror = Eigen::Vector4d(1, -1, 1, 1).asDiagonal();
    *out++ = mirror * camera * mirror;
    *out++ = camera.inverse();
    for (int i = 0; i < 3; ++i) {
      const Matrix face = Perspective(cone + 2, 0.05, 10);
      for (int side = 0; side < 6; ++side)
        *out++ = face *
                 Look(column(i, 3), Vector::Unit(side / 2) * (side % 2 ? -1 : 1), Vector::Unit(side / 2 == 1 ? 2 : 1));
      const int sun = 3 * kPerKind + i;
      for (const double extent : {10.0, 30.0, 100.0}) {
        const Matrix box = Eigen::Vector4d(2 / extent, 2 / extent, 1 / 120.0, 1).asDiagonal();
        *out++ = box * Look(column(0, 3) + extent / 2 * column(sun, 0), column(sun, 0), column(sun, 1));
      }
      *out++ = spot(kPerKind + i);
      *out++ = spot(kPerKind + 3 + i);
      *out++ = spot(kPerKind + i).inverse();
    }
    side_by_side::keep(results);
  }

  double cone = 45;
  Matrix root = Matrix::Identity(), worlds[kLights], results[38];
};

// What follows 60 moving lights, with 18 shadow views, 6 glows and a mirror, in a frame; beside the same products and
// inverses in a plain loop.
SIDE_BY_SIDE("lights") {
  Scene scene;
  FillScene(scene);
  const auto frames = [&] {
    for (int frame = 0; frame < kFrames; ++frame) {
      for (int i = 0; i < kLights; ++i) scene.lights[i]->node->SetTranslate(PlaceOf(i, frame));
      scene.mainCamera->offset[0] = 0.001 * frame;
      UpdateSceneReflection(scene);
      UpdateSceneShadows(scene);
      UpdateSceneVolumetrics(scene);
    }
  };
  side_by_side::expectNoAllocations(frames);

  PlainLights plain;
  side_by_side::compare(frames, [&] {
    for (int frame = 0; frame < kFrames; ++frame) {
      side_by_side::keep(plain);
      plain.frame(frame);
    }
  });
}

}  // namespace
}  // namespace zadaradud
