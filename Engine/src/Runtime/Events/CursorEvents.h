// Finds the layer under the cursor and tells its scripts. Hidden layers hear the cursor too: authors use them as areas
// to click on. Only a layer that keeps events from those behind it must be visible.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Runtime/Layers/LayerRestorers.h"
#include "Utils/Linalg.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class IScriptProgram;
class SceneNode;
class SceneRuntimeContext;
struct CursorListener;
struct LayerRecord;
struct ScriptHostContext;

// Where a layer is solid: one byte per cell, the first row at the top.
struct NodeHitMask {
  std::uint32_t width = 0;
  std::uint32_t height = 0;
  std::vector<std::uint8_t> cells;

  bool covers(float u, float v) const;  // in the unit square, from the top left
};

struct NodeCursorTarget {
  bool hitTestable = false;       // the layer can be under the cursor at all
  bool solid = false;             // and takes its events
  bool stopsPropagation = false;  // and keeps them from the layers behind
};

// A layer that was registered for the cursor.
struct CursorTargetRecord {
  NodeCursorTarget flags;
  mutable const LayerRecord* layer = nullptr;  // goes when the target goes, so a hit test remembers where it lies
};

struct CursorLayerPoint {
  Vector2d point;  // from the layer's centre, y upwards
  Vector2f size;
  const SceneNode* node = nullptr;
  std::optional<bool> onModel;  // whether it lies on the box of a model, seen from any side
};

struct CursorLayerEvent {
  Vector3f position;  // from the layer's top left, y downwards
  std::optional<std::string> hitBox;
};

enum class CursorVisit { Outside = 0, Over = 1, Blocked = 2 };

class CursorEvents {
 public:
  explicit CursorEvents(SceneRuntimeContext& context) : context_(context) {}

  // CursorHitTest.cpp: where the cursor is. A layer that was not registered here takes events and blocks none.
  void SetNodeCursorTarget(std::string layer, bool hitTestable, bool solid, bool stopsPropagation);
  std::optional<NodeCursorTarget> NodeCursorTargetOf(std::string_view layer) const;

  std::optional<CursorLayerPoint> CursorPointInLayer(std::string_view layer) const;
  bool CursorHitsLayerGeometry(std::string_view layer) const;
  CursorVisit VisitCursorLayer(std::string_view layer) const;  // no layer is under the cursor everywhere
  bool CursorHitsLayer(std::string_view layer) const { return VisitCursorLayer(layer) == CursorVisit::Over; }
  std::optional<std::size_t> FrontmostCursorBlocker() const;  // its place in the order of the layers
  bool CursorBlockedByLayerInFront(std::string_view layer) const;
  void ForgetCursorBlocker() { blockerKnown_ = false; }  // the cursor or the order of the layers changed
  CursorLayerEvent CursorEventForLayer(std::string_view layer, bool includeHitBox) const;

  // CursorEvents.cpp: once per frame, before the tick. Takes what it gave back the frame before.
  bool DispatchCursorFrameEvents(bool wasInside);

  // Scripts get their `init` with the first tick; a frame that came before is dispatched then.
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
  using Event = void (IScriptProgram::*)(const ScriptHostContext&);

  CursorVisit Visit(CursorListener& listener) const;
  CursorVisit Visit(std::string_view layer, const CursorTargetRecord* target) const;
  std::optional<CursorLayerPoint> PointIn(std::string_view layer, const CursorTargetRecord* target) const;
  bool HitsGeometry(std::string_view layer, const CursorTargetRecord* target) const;

  void Send(IScriptProgram& script, Event event);
  void Broadcast(Event event);
  void Hover();
  void LeaveAll();
  void Press(int button);
  void Release(int button, bool inside);

  SceneRuntimeContext& context_;
  StringMap<CursorTargetRecord> targets_;
  std::uint64_t targetsRevision_ = 1;
  StringSet blockers_;  // those of them with all three flags
  mutable bool blockerKnown_ = false;
  mutable std::optional<std::size_t> blocker_;
  bool framesLive_ = false;
  std::optional<bool> deferredWasInside_;
};

}  // namespace zadaradud
