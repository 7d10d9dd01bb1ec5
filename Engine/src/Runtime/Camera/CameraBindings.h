// Zoom, shake, clear colour, and the camera objects that take over the view while they show.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "Utils/Linalg.h"

namespace zadaradud {

class CameraPathPlayback;
class DynamicValue;
class SceneCamera;
class SceneNode;
class SceneRuntimeContext;

class CameraBindings {
 public:
  using Value = std::unique_ptr<DynamicValue>;

  explicit CameraBindings(SceneRuntimeContext& context);
  ~CameraBindings();

  void RegisterSceneZoom(Value value);
  void ApplySceneZoom(double zoom);

  // A shot takes over the view while its node shows; the last one registered wins.
  // originDriven: a setting or a script moves the origin, so the view keeps to the canvas until the first frame.
  void RegisterCameraShot(SceneNode* node, Value zoom, bool originDriven);
  void ApplyCameraShots();
  // In a scene with depth. A field of view of 0 stands for the scene's own.
  void RegisterPerspectiveCameraShot(std::shared_ptr<SceneNode> node, Value fov,
                                     std::unique_ptr<CameraPathPlayback> playback);
  void ApplyPerspectiveCameraShots(double dt);
  // Of the camera itself: a shot that shows keeps its own until it ends.
  void SetFieldOfView(SceneCamera& camera, double fov);
  // Layers that want perspective have a camera of their own, which shakes with the scene's; in a scene with depth it
  // also goes where that one goes.
  void ApplyLayerView();

  // Global camera paths rest meanwhile, and give the view back with ForgetFraming.
  bool ShotActive() const { return cameraShotActive_ || perspectiveShotActive_; }
  void ForgetFraming() { framing_.reset(); }
  bool IsCameraLayer(std::string_view name) const;
  void ForgetShots(const SceneNode& layer);  // of a destroyed layer and all below it

  struct Shake {
    bool enabled = false;
    float amplitude = 0;
    float speed = 0;
    float roughness = 1;
  };
  void SetCameraShake(const Shake& shake) { shake_ = shake; }
  void RegisterCameraShake(Value enabled, Value amplitude, Value speed, Value roughness);
  void ApplyCameraShake();
  void RegisterSceneClearColor(Value value);

  bool AnimationRuns() const;  // of a flight or the shake

 private:
  struct CameraShotBinding {
    SceneNode* node;  // null once it is destroyed
    DynamicValue* zoomValue;
    bool skipOffsetOnce;
  };
  struct PerspectiveCameraShot {
    std::shared_ptr<SceneNode> node;
    const DynamicValue* fov;
    std::unique_ptr<CameraPathPlayback> playback;
  };
  struct PerspectiveView {
    SceneCamera* camera;
    std::shared_ptr<SceneNode> baseNode;  // where the camera was, and how, before its first shot
    double baseFov;
    std::vector<PerspectiveCameraShot> shots;

    const PerspectiveCameraShot* VisibleShot() const;  // the last one
  };
  struct Framing {
    double zoom = 1;
    Vector2f offset;

    friend bool operator==(const Framing&, const Framing&) = default;
  };

  void FrameShots();

  SceneRuntimeContext& context_;
  std::vector<CameraShotBinding> cameraShots_;
  bool cameraShotActive_ = false;
  std::optional<Framing> framing_;                  // in force; none when somebody else moved the camera
  std::optional<PerspectiveView> perspectiveView_;  // once there is a shot in a scene with depth
  bool perspectiveShotActive_ = false;
  std::optional<Shake> shake_;
};

}  // namespace zadaradud
