#include "Scene/Lighting/PlanarReflection.h"

#include "Scene/ProjectionOf.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

Matrix4d MirroredAfter(Matrix4d m) {
  for (int column = 0; column < 4; ++column) m(1, column) = -m(1, column);
  return m;
}

Matrix4d MirroredBefore(Matrix4d m) {
  m.SetColumn(1, -m.Column(1));
  return m;
}

void Place(SceneNode& node, const Matrix4d& world) {
  const std::optional<Matrix4d>& before = node.LocalPreTransform();
  if (!before || !linalg::IsApprox(*before, world, 1e-10)) node.SetLocalPreTransform(world);
}

}  // namespace

void PrepareSceneReflection(Scene& scene, bool requested) {
  SceneReflection& reflection = scene.reflection;
  reflection.active = requested;
  if (!requested || !scene.reflectionContent || !scene.mainCamera) return;
  if (!reflection.camera) {
    reflection.camera = std::make_shared<SceneCamera>(*scene.mainCamera);
    reflection.node = std::make_shared<SceneNode>();
    reflection.camera->AttatchNode(reflection.node);
    scene.cameras[std::string(kReflectionCamera)] = reflection.camera;
  }
  UpdateSceneReflection(scene);
}

void UpdateSceneReflection(Scene& scene) {
  SceneReflection& reflection = scene.reflection;
  if (!reflection.active || !scene.reflectionContent || !reflection.camera || !scene.mainCamera) return;
  const SceneCamera& source = *scene.mainCamera;
  SceneCamera& mirror = *reflection.camera;
  reflection.sourceCamera = &source;
  Place(*reflection.node, MirroredAfter(source.NodeModel()));
  mirror.projection = source.projection;
  mirror.fixedPerspective = source.fixedPerspective;
  mirror.eyeDepth = source.eyeDepth;
  mirror.offset = {source.offset.x(), -source.offset.y(), source.offset.z()};
  mirror.SetViewProjectionOverride(MirroredAfter(MirroredBefore(ProjectionOf(source, scene, true))));
}

}  // namespace zadaradud
