#include "Scene/SceneCamera.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Scene/DrawnPlace.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "Utils/Algorism.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using Projection = SceneCamera::Projection;

bool PositiveAndFinite(double v) { return v > 0 && std::isfinite(v); }

double ZoomOf(const Projection& p) { return PositiveAndFinite(p.zoom) ? p.zoom : 1; }

// Half the height of the view at a distance of 1.
double TanHalfFov(const Projection& p) { return std::tan(p.fov / 180 * std::numbers::pi * 0.5); }

Matrix4d PerspectiveMatrix(const Projection& p) {
  const double t = TanHalfFov(p), d = p.viewDistance;
  const double farZ = d > 0 ? std::max(p.farZ, 1.0) + d : p.farZ + std::max(std::abs(p.farZ) * 0.001, 1.0);
  const double magnification = d > 0 ? d : 1;
  Matrix4d m;
  m(0, 0) = magnification / (t * p.aspect);
  m(1, 1) = magnification / t;
  m(2, 2) = -farZ / (farZ - p.nearZ);
  m(2, 3) = -p.nearZ * farZ / (farZ - p.nearZ);
  m(3, 2) = -1;
  return m;
}

Matrix4d OrthographicMatrix(const Projection& p) {
  const double zoom = ZoomOf(p);
  const auto half = [zoom](double side) { return std::max((side > 0 ? side : 1) / zoom, 1e-6) * 0.5; };
  Matrix4d m;
  m(0, 0) = 1 / half(p.width);
  m(1, 1) = 1 / half(p.height);
  m(2, 2) = -1 / (p.farZ - p.nearZ);
  m(2, 3) = -p.nearZ / (p.farZ - p.nearZ);
  m(3, 3) = 1;
  return m;
}

// The view comes first: what hangs on something that is turned and stretched still looks where it looked.
Matrix3d UnitAxes(const Matrix3d& world) {
  Matrix3d axes = Matrix3d::Identity();
  for (const int c : {2, 1, 0}) {
    Vector3d axis = world.Column(c);
    for (int settled = 2; settled > c; --settled)
      axis -= linalg::Dot(axis, axes.Column(settled)) * axes.Column(settled);
    if (linalg::SquaredNorm(axis) > 1e-20) axes.SetColumn(c, linalg::Normalized(axis));
  }
  return axes;
}

}  // namespace

SceneCamera::SceneCamera(const SceneCamera& other) { *this = other; }

SceneCamera& SceneCamera::operator=(const SceneCamera& other) {
  if (this == &other) return *this;
  const double distance = projection.viewDistance, bias = projection.viewDistanceBias;
  offset = other.offset;
  projection = other.projection;
  projection.viewDistance = distance;
  projection.viewDistanceBias = bias;
  fixedPerspective = other.fixedPerspective;
  eyeDepth = other.eyeDepth;
  noParallax = other.noParallax;
  keepDrawCamera = other.keepDrawCamera;
  compositeCamera = other.compositeCamera;
  effectLayer = other.effectLayer;
  node_ = other.node_;
  viewProjectionOverride_ = other.viewProjectionOverride_;
  cache_ = other.cache_;
  raster_ = {};
  return *this;
}

const SceneCamera::Cache& SceneCamera::Refresh() const {
  static const Matrix4d identity = Matrix4d::Identity();
  // What a composition's camera draws has moved with the composition.
  const bool moved = compositeCamera && node_ && node_->drawOffset != Vector3f{};
  const std::optional<Matrix4d> shown = moved ? std::optional(node_->ShownTrans()) : std::nullopt;
  const Matrix4d& world = shown ? *shown : node_ ? node_->WorldTrans() : identity;
  if (cache_.valid && cache_.offset == offset && cache_.projection == projection && cache_.world == world)
    return cache_;

  Vector3d eye = offset;
  Matrix4d frame = world;
  if (projection.perspective) {
    const Matrix3d axes = UnitAxes(linalg::Linear(world));
    if (projection.viewDistance > 0) eye += axes.Column(2) * (projection.viewDistance - projection.viewDistanceBias);
    for (int c = 0; c < 3; ++c) frame.SetColumn(c, {axes(0, c), axes(1, c), axes(2, c), 0});
  }
  cache_.view = linalg::Inverse(linalg::Translation(eye) * frame);
  cache_.viewProjection =
      (projection.perspective ? PerspectiveMatrix(projection) : OrthographicMatrix(projection)) * cache_.view;
  cache_.world = world;
  cache_.offset = offset;
  cache_.projection = projection;
  cache_.valid = true;
  raster_.valid = false;
  return cache_;
}

Matrix4d SceneCamera::NodeModel() const { return node_ ? node_->WorldTrans() : Matrix4d::Identity(); }

Vector3d SceneCamera::GetPosition() const {
  if (!node_) return offset;
  const Matrix4d& world = node_->WorldTrans();
  return Vector3d{world(0, 3), world(1, 3), world(2, 3)} + offset;
}

Matrix3d SceneCamera::GetAxes() const { return UnitAxes(linalg::Linear(NodeModel())); }

const Matrix4d& SceneCamera::GetViewMatrix() const { return Refresh().view; }

const Matrix4d& SceneCamera::GetViewProjectionMatrix() const {
  return viewProjectionOverride_ ? *viewProjectionOverride_ : Refresh().viewProjection;
}

const Matrix4d& SceneCamera::GetRasterViewProjectionMatrix(const std::array<double, 4>& window,
                                                           std::uint64_t stamp) const {
  if (viewProjectionOverride_) return *viewProjectionOverride_;
  const Matrix4d& whole = Refresh().viewProjection;
  if (raster_.valid && raster_.window == &window && raster_.stamp == stamp) return raster_.matrix;
  raster_.matrix = whole;
  for (int c = 0; c < 4; ++c) {
    raster_.matrix(0, c) = window[0] * whole(0, c) + window[2] * whole(3, c);
    raster_.matrix(1, c) = window[1] * whole(1, c) + window[3] * whole(3, c);
  }
  raster_.window = &window;
  raster_.stamp = stamp;
  raster_.valid = true;
  return raster_.matrix;
}

void SceneCamera::SetViewProjectionOverride(const std::optional<Matrix4d>& m) {
  // A copy of the whole optional would wait for the flag that the caller has only just written.
  if (m)
    viewProjectionOverride_ = *m;
  else
    viewProjectionOverride_.reset();
  raster_.valid = false;
}

void SceneCamera::AttatchNode(std::shared_ptr<SceneNode> node) {
  if (!node) {
    ZLOG_ERROR("Attach a null node to camera");
    return;
  }
  node_ = std::move(node);
  Refresh();
}

void DrawSubtreeIntoEffects(SceneCamera& camera, std::shared_ptr<SceneNode> layer) {
  constexpr double kDepth = 5000;  // the others need not lie in this layer's plane
  camera.projection.nearZ = -kDepth;
  camera.projection.farZ = kDepth;
  camera.noParallax = false;
  camera.compositeCamera = true;
  camera.keepDrawCamera = camera.effectLayer->finalCamera == kScreenCamera;
  camera.AttatchNode(std::move(layer));
}

void FitCanvasPerspective(SceneCamera& perspective, const SceneCamera& ortho) {
  if (perspective.fixedPerspective) return;
  const double distance = algorism::CalculatePersperctiveDistance(perspective.projection.fov,
                                                                  ortho.projection.height / ZoomOf(ortho.projection));
  if (!PositiveAndFinite(distance)) return;
  if (SceneNode* node = perspective.Node().get()) {
    const Vector3f& at = node->Translate();
    node->SetTranslate({at.x(), at.y(), static_cast<float>(distance)});
  }
  perspective.projection.nearZ = 5.0;
  perspective.projection.farZ = std::max(distance + 1000, 15000.0);
}

std::optional<Vector3d> UnprojectNdcAtDepth(const SceneCamera& camera, double x, double y, double depth) {
  const Projection& p = camera.projection;
  const double t = TanHalfFov(p);
  if (!std::isfinite(x) || !std::isfinite(y) || !p.perspective || !PositiveAndFinite(depth) || !PositiveAndFinite(t) ||
      !PositiveAndFinite(p.aspect))
    return std::nullopt;
  const std::optional<Matrix4d> inverse = linalg::InverseIfInvertible(camera.GetViewMatrix());
  if (!inverse) return std::nullopt;
  const Vector4d point = *inverse * Vector4d{x * t * p.aspect * depth, y * t * depth, -depth, 1};
  return linalg::AllFinite(point) ? std::optional(Vector3d{point.x(), point.y(), point.z()}) : std::nullopt;
}

}  // namespace zadaradud
