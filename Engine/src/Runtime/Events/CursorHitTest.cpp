// Where the cursor is in a layer, and whether another one is in the way.
#include <algorithm>
#include <cmath>
#include <utility>

#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Events/HostInput.h"
#include "Runtime/Layers/LayerFlags.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/PuppetLayers.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/CursorListener.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/Puppet/WPPuppetLayer.h"
#include "Scene/ResultCamera.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

constexpr Vector2f kUnknownSize{100, 100};

// Where the result of effects is seen in depth, that view decides.
const SceneCamera* ShownBy(const Scene& scene, const std::string& cameraName) {
  const SceneCamera* const result = ResultCamera(scene, cameraName);
  return result && result->projection.perspective ? result : scene.FindCamera(cameraName);
}

std::optional<std::string> HitBoxUnderCursor(const WPPuppetLayer& puppet, const CursorLayerPoint& at,
                                             const HostInput& input) {
  const std::optional<LineOfSight> line = input.CursorLine(at.camera);
  if (!line) return std::nullopt;
  return puppet.hitBoxName(at.node->WorldTrans(), line->nearest, line->along);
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

CursorTargetRecord::Records CursorEvents::RecordsOf(std::string_view layer, const CursorTargetRecord* target) const {
  CursorTargetRecord::Records unkept;
  CursorTargetRecord::Records& records = target ? target->records : unkept;
  if (!records.layer) records.layer = context_.nodes->FindLayer(layer);
  if (!records.image) records.image = context_.flags->ImageFlags(layer);
  return records;
}

const SceneCamera* CursorEvents::CameraOf(const SceneNode& node, const ImageLayerFlags* image) const {
  const Scene& scene = *context_.scene;
  const SceneCamera* const main = scene.mainCamera;
  const bool flagDecides =
      image && main && !main->projection.perspective && (node.camera.empty() || node.camera == "global_perspective");
  if (!flagDecides) return node.camera.empty() ? main : ShownBy(scene, node.camera);
  const SceneCamera* const perspective = image->perspective ? scene.FindCamera("global_perspective") : nullptr;
  return perspective ? perspective : main;
}

std::optional<CursorLayerPoint> CursorEvents::PointIn(std::string_view layer, const CursorTargetRecord* target) const {
  const CursorTargetRecord::Records records = RecordsOf(layer, target);
  if (!records.layer || !records.layer->node) return std::nullopt;
  CursorLayerPoint at{.size = records.layer->size.value_or(Vector2f{}), .node = records.layer->node};
  if (!(at.size.x() > 0) && !(at.size.y() > 0)) at.size = kUnknownSize;
  if (at.size.x() < 0 || at.size.y() < 0) return std::nullopt;

  Vector2d parallax;
  if (const Scene* const scene = context_.scene) {
    at.camera = CameraOf(*at.node, records.image);
    if (at.camera && scene->shaderValueUpdater)
      parallax = scene->shaderValueUpdater->CursorParallaxOffset(at.node, *at.camera);
  }
  const std::optional<LineOfSight> line = context_.input->CursorLine(at.camera);
  if (!line) return std::nullopt;
  const Vector3f& anchored = at.node->drawOffset;
  const std::optional<Vector2d> point =
      MeetPlane(*line, at.node->WorldTrans(), {anchored.x() + parallax.x(), anchored.y() + parallax.y(), anchored.z()});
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
    event.hitBox = HitBoxUnderCursor(*puppet, *at, *context_.input);
  return event;
}

}  // namespace zadaradud
