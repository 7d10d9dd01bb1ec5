#include "Scene/Lighting/UpdateSceneVolumetrics.h"

#include <algorithm>
#include <optional>

#include "Scene/Lighting/LightFrame.h"
#include "Scene/Lighting/LightProjections.h"
#include "Scene/ProjectionOf.h"

namespace zadaradud {
namespace {

using RenderVars = std::array<Vector4f, 5>;

// The main camera in this frame. Its inverse is worked out once for all lights, if any of them needs it.
class Viewer {
 public:
  explicit Viewer(const Scene& scene)
      : projection(ProjectionOf(*scene.mainCamera, scene, true)),
        direction(scene.mainCamera->GetDirection()),
        scene_(scene) {}

  const Matrix4d& inverse() {
    if (!inverse_) inverse_ = linalg::Inverse(projection);
    return *inverse_;
  }

  // A flat view has no eye: the middle of its near plane stands in.
  Vector3d eye(const Matrix4d& inverseCamera) const {
    if (scene_.mainCamera->projection.perspective) return scene_.mainCamera->GetPosition();
    const Vector4d middle =
        scene_.framed ? Vector4d{scene_.rasterWindow[2], scene_.rasterWindow[3], 0, 1} : Vector4d{0, 0, 0, 1};
    const Vector4d point = inverseCamera * middle;
    return Vector3d{point.x(), point.y(), point.z()} * (1 / point.w());
  }

  const Matrix4d& projection;
  const Vector3d direction;

 private:
  const Scene& scene_;
  std::optional<Matrix4d> inverse_;
};

bool FollowMatrices(SceneVolumetricLight& volume, Viewer& viewer, bool flat) {
  const SceneLight& light = *volume.light;
  const SceneVolumetricLight::Inputs inputs{TransformOf(light), viewer.projection, light.radius, light.innerCone,
                                            light.outerCone};
  if (inputs == volume.inputs) return false;
  volume.inputs = inputs;
  volume.inverseCamera = viewer.inverse();
  if (light.kind == LightKind::Spot) {
    const Matrix4d projection = SceneVolumeProjection(light, flat);
    volume.volumeMatrix = linalg::Inverse(projection);
    volume.lightMatrix = volume.shadowed ? WithDepthTurned(projection) : projection;
  } else {
    volume.volumeMatrix = linalg::Translation(PositionOf(light));
    for (int i = 0; i < 3; ++i) volume.volumeMatrix(i, i) = light.radius;
    volume.lightMatrix = Matrix4d::Identity();
  }
  return true;
}

std::optional<Vector4f> OfView(const std::vector<float>& array, const ShadowView* view) {
  if (!view || 4 * (view->lightIndex + 1) > array.size()) return std::nullopt;
  const float* const four = &array[4 * view->lightIndex];
  return Vector4f{four[0], four[1], four[2], four[3]};
}

RenderVars RenderVarsOf(const SceneVolumetricLight& volume, const Scene& scene) {
  const SceneLight& light = *volume.light;
  const SceneShadowState& shadows = scene.shadows;
  const bool point = light.kind == LightKind::Point;
  const auto found = std::ranges::find(shadows.views, &light, &ShadowView::light);
  const ShadowView* const view = volume.shadowed && found != shadows.views.end() ? &*found : nullptr;

  RenderVars vars{
      OfView(point ? shadows.pointRects : shadows.rects, view).value_or(Vector4f{0, 0, 1, 1}),
      Vector4f{0.99f * light.radius, CosOfDegrees(light.innerCone), CosOfDegrees(light.outerCone), light.intensity},
      With(PositionOf(light).Cast<float>(), light.Has(SceneLight::kCastVolumetrics) ? light.density : 0),
      With(AxisOf(light).Cast<float>(), 0), With(light.colour, light.volumetricsExponent)};
  if (point && volume.shadowed) {
    const std::optional<Vector4f> planned = OfView(shadows.pointProjections, view);
    vars[3] =
        planned ? *planned : PointDepthTerms(ScenePointShadowProjection(light, shadows.flat, scene.shadowQuality));
  }
  return vars;
}

bool Contains(const SceneVolumetricLight& volume, const Vector3d& place) {
  const SceneLight& light = *volume.light;
  if (light.kind != LightKind::Spot)
    return linalg::SquaredNorm(place - PositionOf(light)) < static_cast<double>(light.radius) * light.radius;
  // Between 0 and w, whichever way the depth runs.
  const Vector4d p = volume.lightMatrix * Vector4d{place.x(), place.y(), place.z(), 1};
  if (!(p.w() > 0 && p.z() >= 0 && p.z() <= p.w())) return false;
  if (light.Has(SceneLight::kUseCookie)) return std::abs(p.x()) <= p.w() && std::abs(p.y()) <= p.w();
  return p.x() * p.x() + p.y() * p.y() <= p.w() * p.w();
}

void ShowNodes(const SceneVolumetricLight& volume, const Viewer& viewer) {
  const SceneLight& light = *volume.light;
  const bool on = light.Has(SceneLight::kCastVolumetrics) && light.node->VisibleInTree();
  // The front is of no use once the near plane is about to cut it, nor while it lies behind an eye that looks out.
  const Vector3d eye = viewer.eye(volume.inverseCamera);
  const Vector3d probe = eye + (light.Has(SceneLight::kUseCookie) ? 0.1 : 0.2) * viewer.direction;
  const bool inside = Contains(volume, probe) || Contains(volume, eye);
  volume.backNode->visible = on;
  volume.frontNode->visible = on && !inside;
  volume.fullScreenNode->visible = on && inside;
}

}  // namespace

void UpdateSceneVolumetrics(Scene& scene) {
  if (scene.volumetricLights.empty() || !scene.mainCamera) return;
  Viewer viewer(scene);
  for (SceneVolumetricLight& volume : scene.volumetricLights) {
    const bool moved = FollowMatrices(volume, viewer, scene.shadows.flat);
    const RenderVars vars = RenderVarsOf(volume, scene);
    if (moved || vars != volume.renderVars) ++volume.revision;
    volume.renderVars = vars;
    ShowNodes(volume, viewer);
  }
}

}  // namespace zadaradud
