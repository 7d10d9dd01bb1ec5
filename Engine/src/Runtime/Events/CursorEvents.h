// Finds the layer under the cursor and tells its scripts.
//
// Not built yet: what others call already does nothing, and the rest is only declared.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Runtime/Layers/LayerRestorers.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class SceneCamera;
class SceneNode;
class SceneRuntimeContext;

// Where a layer is solid: one byte per cell, the first row at the top.
struct NodeHitMask {
  std::uint32_t width = 0;
  std::uint32_t height = 0;
  std::vector<std::uint8_t> cells;

  bool covers(float u, float v) const;
};

struct NodeCursorTarget {
  bool hitTestable = false;       // the layer can be under the cursor at all
  bool solid = false;             // and takes its events
  bool stopsPropagation = false;  // and keeps them from the layers behind
};

struct CursorLayerPoint {
  Vector2d point;  // from the layer's centre, y upwards
  Vector2f size;
  SceneNode* node = nullptr;
  const SceneCamera* camera = nullptr;
};

struct CursorLayerEvent {
  Vector3f position;  // from the layer's top left, y downwards
  std::optional<std::string> hitBox;
};

enum class CursorVisit { Outside = 0, Over = 1, Blocked = 2 };

class CursorEvents {
 public:
  explicit CursorEvents(SceneRuntimeContext& context) : context_(context) {}

  void SetNodeCursorTarget(std::string layer, bool hitTestable, bool solid, bool stopsPropagation);
  std::optional<NodeCursorTarget> NodeCursorTargetOf(std::string_view layer) const;

  std::optional<CursorLayerPoint> CursorPointInLayer(std::string_view layer) const;
  bool CursorHitsLayerGeometry(std::string_view layer) const;
  CursorVisit VisitCursorLayer(std::string_view layer) const;
  bool CursorHitsLayer(std::string_view layer) const { return VisitCursorLayer(layer) == CursorVisit::Over; }
  std::optional<std::size_t> FrontmostCursorBlocker() const;  // its place in the order of the layers
  bool CursorBlockedByLayerInFront(std::string_view layer) const;
  bool CursorInsidePresentedContent() const;
  void ForgetCursorBlocker() { blockerKnown_ = false; }  // the cursor or the order of the layers changed
  CursorLayerEvent CursorEventForLayer(std::string_view layer, bool includeHitBox) const;

  // Once per frame, before the tick. Takes what it gave back the frame before.
  bool DispatchCursorFrameEvents(bool wasInside);

  // Scripts start with the first tick; a frame that came before is dispatched then.
  void DispatchDeferredCursorFrame();

  // To every script, wherever the cursor is.
  void DispatchCursorClick(int button);
  void DispatchCursorDown(int button);
  void DispatchCursorUp(int button);
  void DispatchCursorEnter();
  void DispatchCursorLeave();
  void DispatchCursorMove();

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);

 private:
  SceneRuntimeContext& context_;
  bool blockerKnown_ = false;
};

}  // namespace zadaradud
