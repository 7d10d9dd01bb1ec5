// Where the cursor is in a layer, and whether another one is in the way.
#include <algorithm>
#include <cmath>
#include <utility>

#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Events/HostInput.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/PuppetLayers.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/CursorListener.h"
#include "Scene/DrawnPlace.h"
#include "Scene/Puppet/WPPuppetLayer.h"
#include "Scene/SceneCamera.h"

namespace zadaradud {
namespace {

constexpr Vector2f kUnknownSize{100, 100};

// MeetPlane for a flat view, which looks straight along Z. Every layer that listens is asked in every frame, so it is
// written out here, number by number: vectors that go from function to function wait for the stack.
std::optional<Vector2d> PointOfFlatView(const LineOfSight& line, const Matrix4d& m, const Vector3d& moved) {
  if (line.along.x() != 0 || line.along.y() != 0 || line.along.z() >= 0) return MeetPlane(line, m, moved);
  const double x = line.nearest.x() - moved.x() - m(0, 3), y = line.nearest.y() - moved.y() - m(1, 3);
  const double scale = 1 / (m(0, 0) * m(1, 1) - m(1, 0) * m(0, 1));
  const double across = (x * m(1, 1) - y * m(0, 1)) * scale, up = (y * m(0, 0) - x * m(1, 0)) * scale;
  const double below = line.nearest.z() - moved.z() - m(2, 3) - across * m(2, 0) - up * m(2, 1);
  if (!(below >= 0 && below <= -line.along.z()) || !std::isfinite(across) || !std::isfinite(up)) return std::nullopt;
  return Vector2d{across, up};
}

// Where the cursor meets the layer's plane.
std::optional<Vector2d> PointUnderCursor(const Scene* scene, const SceneNode& layer, const HostInput& input) {
  if (scene && CoversScreen(layer)) {
    const std::optional<LineOfSight> line = input.CursorLine(scene->FindCamera(kScreenCamera));
    return line ? MeetPlane(*line, layer.WorldTrans()) : std::nullopt;
  }
  const SceneCamera* const camera = scene ? CameraShowing(*scene, layer) : nullptr;
  if (camera && camera->projection.perspective) {
    const DrawnPlace place = DrawnPlaceOf(*scene, layer);
    const std::optional<LineOfSight> line = input.CursorLine(place.camera);
    return line ? MeetPlane(*line, place.matrix) : std::nullopt;
  }
  // Flat, a composition shows its layers where they would be without it.
  return PointOfFlatView(input.pointer().line, layer.WorldTrans(),
                         scene ? DrawnAside(*scene, layer) : layer.drawOffset.Cast<double>());
}

DrawnPlace PlaceOf(const Scene* scene, const SceneNode& layer) {
  return scene ? DrawnPlaceOf(*scene, layer) : DrawnPlace{layer.ShownTrans()};
}

std::optional<Vector3d> PointOfBoxUnderCursor(const Box& box, const Scene* scene, const SceneNode& layer,
                                              const HostInput& input) {
  const DrawnPlace place = PlaceOf(scene, layer);
  const std::optional<LineOfSight> line = input.CursorLine(place.camera);
  return line ? MeetBox(*line, place.matrix, box) : std::nullopt;
}

std::optional<std::string> HitBoxUnderCursor(const WPPuppetLayer& puppet, const Scene* scene, const SceneNode& layer,
                                             const HostInput& input) {
  const DrawnPlace place = PlaceOf(scene, layer);
  const std::optional<LineOfSight> line = input.CursorLine(place.camera);
  return line ? puppet.hitBoxName(place.matrix, line->nearest, line->along) : std::nullopt;
}

}  // namespace

bool NodeHitMask::covers(float u, float v) const {
  if (width == 0 || height == 0 || !(u >= 0 && u <= 1 && v >= 0 && v <= 1)) return false;
  const auto cell = [](float share, std::uint32_t count) {
    return std::min<std::size_t>(count - 1, static_cast<std::size_t>(share * static_cast<float>(count)));
  };
  constexpr std::uint8_t kNextToNothing = 15;
  return cells[cell(v, height) * width + cell(u, width)] > kNextToNothing;
}

void CursorEvents::SetNodeCursorTarget(std::string layer, bool hitTestable, bool solid, bool stopsPropagation) {
  if (layer.empty()) return;
  if (hitTestable && solid && stopsPropagation)
    blockers_.insert(layer);
  else
    blockers_.erase(layer);
  targets_[std::move(layer)].flags = {hitTestable, solid, stopsPropagation};
  ++targetsRevision_;
  ForgetCursorBlocker();
}

std::optional<NodeCursorTarget> CursorEvents::NodeCursorTargetOf(std::string_view layer) const {
  const CursorTargetRecord* const target = Find(targets_, layer);
  return target ? std::optional(target->flags) : std::nullopt;
}

void CursorEvents::ForgetLayer(std::string_view layer) {
  Erase(targets_, layer);
  ++targetsRevision_;
  Erase(blockers_, layer);
  ForgetCursorBlocker();
}

void CursorEvents::SaveLayer(std::string_view layer, LayerRestorers& restorers) {
  if (const std::optional<NodeCursorTarget> target = NodeCursorTargetOf(layer))
    restorers.push_back([this, name = std::string(layer), saved = *target] {
      SetNodeCursorTarget(name, saved.hitTestable, saved.solid, saved.stopsPropagation);
    });
}

std::optional<CursorLayerPoint> CursorEvents::PointIn(std::string_view layer, const CursorTargetRecord* target) const {
  const LayerRecord* record = target ? target->layer : nullptr;
  if (!record) record = context_.nodes->FindLayer(layer);
  if (target) target->layer = record;
  if (!record || !record->node) return std::nullopt;
  CursorLayerPoint at{.size = record->size.value_or(Vector2f{}), .node = record->node};
  if (!(at.size.x() > 0) && !(at.size.y() > 0)) at.size = kUnknownSize;
  if (at.size.x() < 0 || at.size.y() < 0) return std::nullopt;

  std::optional<Vector2d> point;
  if (record->box) {
    const auto onBox = PointOfBoxUnderCursor(*record->box, context_.scene, *at.node, *context_.input);
    at.onModel = onBox.has_value();
    if (onBox) point = {onBox->x(), onBox->y()};
  }
  if (!point) point = PointUnderCursor(context_.scene, *at.node, *context_.input);
  if (!point) return std::nullopt;
  at.point = *point;
  // Only texts and models lie beside their origin.
  if (at.node->reflectionClass != ReflectionClass::Image)
    at.point -= context_.layers->NodeBoxCentre(layer).Cast<double>();
  return at;
}

bool CursorEvents::HitsGeometry(std::string_view layer, const CursorTargetRecord* target) const {
  const std::optional<CursorLayerPoint> at = PointIn(layer, target);
  if (!at) return false;
  if (at->onModel) return *at->onModel;
  const Vector2d size = at->size.Cast<double>(), half = size * 0.5;
  if (std::abs(at->point.x()) > half.x() || std::abs(at->point.y()) > half.y()) return false;
  const NodeHitMask* const mask = half.x() > 0 && half.y() > 0 ? context_.layers->HitMask(layer) : nullptr;
  return !mask || mask->covers(static_cast<float>((half.x() + at->point.x()) / size.x()),
                               static_cast<float>((half.y() - at->point.y()) / size.y()));
}

std::optional<CursorLayerPoint> CursorEvents::CursorPointInLayer(std::string_view layer) const {
  return PointIn(layer, Find(targets_, layer));
}

bool CursorEvents::CursorHitsLayerGeometry(std::string_view layer) const {
  return HitsGeometry(layer, Find(targets_, layer));
}

std::optional<std::size_t> CursorEvents::FrontmostCursorBlocker() const {
  if (std::exchange(blockerKnown_, true)) return blocker_;
  blocker_.reset();
  for (const std::string& layer : blockers_) {
    if (!CursorHitsLayerGeometry(layer) || !context_.nodes->FindNode(layer)->VisibleInTree()) continue;
    blocker_ = std::max(blocker_, context_.order->NodeRank(layer));
  }
  return blocker_;
}

bool CursorEvents::CursorBlockedByLayerInFront(std::string_view layer) const {
  if (blockers_.empty()) return false;
  const std::optional<std::size_t> blocker = FrontmostCursorBlocker();
  const std::optional<std::size_t> rank = blocker ? context_.order->NodeRank(layer) : std::nullopt;
  return rank && *rank < *blocker;
}

CursorVisit CursorEvents::VisitCursorLayer(std::string_view layer) const { return Visit(layer, Find(targets_, layer)); }

CursorVisit CursorEvents::Visit(CursorListener& listener) const {
  if (listener.targetsRevision != targetsRevision_) {
    listener.target = Find(targets_, listener.layer);
    listener.targetsRevision = targetsRevision_;
  }
  return Visit(listener.layer, listener.target);
}

CursorVisit CursorEvents::Visit(std::string_view layer, const CursorTargetRecord* target) const {
  if (layer.empty()) return CursorVisit::Over;
  if (!context_.input->CursorInPicture()) return CursorVisit::Outside;
  if (target && !(target->flags.hitTestable && target->flags.solid)) return CursorVisit::Outside;
  if (CursorBlockedByLayerInFront(layer)) return CursorVisit::Blocked;
  return HitsGeometry(layer, target) ? CursorVisit::Over : CursorVisit::Outside;
}

CursorLayerEvent CursorEvents::CursorEventForLayer(std::string_view layer, bool includeHitBox) const {
  const std::optional<CursorLayerPoint> at = CursorPointInLayer(layer);
  if (!at) return {};
  CursorLayerEvent event{
      Vector3d{at->point.x() + at->size.x() / 2.0, at->size.y() / 2.0 - at->point.y(), 0}.Cast<float>()};
  const ScriptHostContext& host = context_.input->hostContext();
  if (!includeHitBox && ((host.buttonsDown | host.buttonsPressed | host.buttonsReleased) & 1) == 0) return event;
  if (const WPPuppetLayer* const puppet = context_.puppets->FindPuppetLayer(layer))
    event.hitBox = HitBoxUnderCursor(*puppet, context_.scene, *at->node, *context_.input);
  return event;
}

}  // namespace zadaradud
