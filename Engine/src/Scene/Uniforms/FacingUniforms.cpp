#include "Scene/Uniforms/FacingUniforms.h"

#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneMaterial.h"
#include "Scene/SceneNode.h"
#include "Scene/Uniforms/UniformDraw.h"

namespace zadaradud {
namespace {

constexpr double kFlatEyeDistance = 2000;

// How WPShaderValueData::orientationMode is read.
enum Facing : std::uint8_t { kToCamera = 0, kAroundForward = 1, kUpright = 2, kFixed = 3 };
constexpr std::uint8_t kFacingBits = 3, kIgnoreNode = 4;

Vector3d Constant(const SceneMaterial& material, std::string_view name, const Vector3d& fallback) {
  const auto it = material.constants.find(name);
  if (it == material.constants.end() || it->second.size() != 3) return fallback;
  return {it->second[0], it->second[1], it->second[2]};
}

struct Axes {
  Vector3d forward, up;
};

// In the world.
Axes FacingAxes(const UniformDraw& draw, const Matrix3d& node) {
  const std::uint8_t mode = draw.data->orientationMode;
  const bool ignoreNode = (mode & kIgnoreNode) != 0;
  const auto placed = [&](const Vector3d& axis) { return ignoreNode ? axis : node * axis; };
  const Matrix3d camera = draw.camera.GetAxes();
  const Vector3d forward = camera.Column(2);
  switch (mode & kFacingBits) {
    case kAroundForward: {
      const Vector3d up = ignoreNode ? camera.Column(1) : node.Column(1);
      return {forward, up - linalg::Dot(up, forward) * forward};
    }
    case kUpright: {
      const Vector3d up = ignoreNode ? Vector3d{0, 1, 0} : node * Constant(draw.material, "g_OrientationUp", {0, 1, 0});
      return {linalg::Cross(linalg::Cross(up, forward), up), up};
    }
    default:
      return {placed(Constant(draw.material, "g_OrientationForward", {0, 1, 0})),
              placed(Constant(draw.material, "g_OrientationUp", {0, 0, -1}))};
  }
}

}  // namespace

void SendOrientation(const UniformDraw& draw) {
  if (!draw.data || (draw.data->orientationMode & kFacingBits) == kToCamera) {
    const Matrix3d axes = draw.camera.GetAxes();
    draw.Send(BuiltIn::OrientationRight, axes.Column(0));
    draw.Send(BuiltIn::OrientationUp, axes.Column(1));
    draw.Send(BuiltIn::OrientationForward, axes.Column(2));
    return;
  }
  const Matrix3d node = linalg::Linear(draw.node.RenderTrans());
  const Axes world = FacingAxes(draw, node);
  const Vector3d forward = linalg::Transposed(node) * world.forward, up = linalg::Transposed(node) * world.up;
  draw.Send(BuiltIn::OrientationForward, linalg::Normalized(forward));
  draw.Send(BuiltIn::OrientationUp, linalg::Normalized(up));
  draw.Send(BuiltIn::OrientationRight, linalg::Normalized(linalg::Cross(up, forward)));
}

void SendEye(const UniformDraw& draw) {
  const SceneCamera* const camera = draw.camera.projection.perspective ? &draw.camera : draw.scene.mainCamera;
  if (!camera || !camera->projection.perspective) return;

  Vector3d eye = camera->GetPosition();
  if (!camera->eyeDepth) eye[2] = kFlatEyeDistance;
  draw.Send(BuiltIn::EyePosition, eye);
  // A mirrored view still looks the way its viewer does.
  const SceneReflection& reflection = draw.scene.reflection;
  const bool mirrored = camera == reflection.camera.get() && reflection.sourceCamera;
  draw.Send(BuiltIn::ViewForward, (mirrored ? *reflection.sourceCamera : *camera).GetDirection());
  draw.Send(BuiltIn::ViewUp, camera->GetUp());
  draw.Send(BuiltIn::ViewRight, camera->GetRight());
}

}  // namespace zadaradud
