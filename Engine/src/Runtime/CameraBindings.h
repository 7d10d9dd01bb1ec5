// Zoom, shake, clear colour, and the camera objects that take over the view while they show.
#pragma once

#include <array>
#include <memory>
#include <optional>

#include "Runtime/ScalarAnimation.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class CameraPathPlayback;
class DynamicValue;
class SceneCamera;
class SceneNode;
class SceneRuntimeContext;

// How a camera object of a flat scene moves.
struct CameraShotTimeline {
  std::shared_ptr<ScalarAnimationPlayback> clock;
  std::optional<ScalarAnimation> zoom;
  std::array<std::optional<ScalarAnimation>, 3> origin;
  bool relative = false;  // the curves are added to the base
  Vector3f baseOrigin;
};

class CameraBindings {
 public:
  using Value = std::unique_ptr<DynamicValue>;

  explicit CameraBindings(SceneRuntimeContext& context) : context_(context) {}

  void RegisterSceneZoom(Value value);
  void RegisterSceneZoomAnimation(std::shared_ptr<ScalarAnimationPlayback> playback);
  void ApplySceneZoom(double zoom);
  void ApplySceneZoomAnimation();

  // originDriven: a setting or a script moves the origin, so the shot keeps still until it does.
  void RegisterCameraShot(SceneNode* node, Value zoom, CameraShotTimeline timeline, bool originDriven);
  void ApplyCameraShots();
  void RegisterPerspectiveCameraShot(std::shared_ptr<SceneNode> node, SceneCamera* camera, double fov,
                                     std::unique_ptr<CameraPathPlayback> playback);
  void ApplyPerspectiveCameraShots(double dt);

  void RegisterCameraShake(Value enabled, Value amplitude, Value speed, Value roughness);
  void ApplyCameraShake();
  void RegisterSceneClearColor(Value value);

  void AdvanceClocks(double dt);
  bool AnimationRuns() const;  // of the zoom, a flight or the shake

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
