// The camera that scripts place by hand, the flights over the whole scene, and the fade between them.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>

#include "Utils/Linalg.h"

namespace zadaradud {

class GlobalCameraPlayback;
class SceneCamera;
class SceneNode;
class SceneRuntimeContext;
struct GlobalCameraPose;

// Eye, centre and up, three numbers each, and the zoom.
using StaticCameraTransforms = std::array<double, 10>;

class RuntimeCamera {
 public:
  enum Part : std::uint32_t { kEye = 1, kCenter = 2, kUp = 4, kZoom = 8 };

  explicit RuntimeCamera(SceneRuntimeContext& context);
  ~RuntimeCamera();

  void RegisterStaticCameraTransforms(const StaticCameraTransforms& transforms);
  void StartStaticCamera();  // the first call counts
  // Changes the named parts, and moves the camera once the first frame began. False when that can't be.
  bool SetStaticCameraTransforms(const StaticCameraTransforms& transforms, std::uint32_t parts);
  const StaticCameraTransforms& staticCameraTransforms() const { return staticCamera_; }
  double Zoom() const { return staticCameraBase_.back(); }
  void NoteZoom(double zoom);  // that the scene's camera got otherwise

  void RegisterGlobalCameraPaths(SceneCamera* camera, std::shared_ptr<SceneNode> node,
                                 std::unique_ptr<GlobalCameraPlayback> playback);
  // Camera objects that show have the view meanwhile: the flight waits for them.
  void ApplyGlobalCameraPaths(double dt);
  // Puts the camera back to where it was before the flights.
  void RestoreGlobalCameraBase();
  bool GlobalCameraPathsActive() const { return playback_ != nullptr; }  // also while a camera object has the view

  void SetCameraFadeEnabled(bool on);
  bool CameraFadeEnabled() const { return fadeEnabled_; }
  // For a picture of the scene at rest: at the start of a flight, the fade would hide it all.
  void LeaveOutFade(bool leaveOut);
  bool Fading() const;  // the fade covers the picture, wholly or in part
  void RegisterCameraFadeNode(std::shared_ptr<SceneNode> node);
  bool HasCameraFadeNode() const { return !fadeNode_.expired(); }

 private:
  struct NodePose {
    explicit NodePose(std::shared_ptr<SceneNode> posed);
    void Restore() const;

    std::shared_ptr<SceneNode> node;  // may be null
    Vector3f translate, scale, rotation;
  };
  struct BasePose {
    NodePose main, perspective;
    double zoom;
    bool applied = false;  // a flight has moved the camera since
  };

  void Place(SceneCamera& camera, const GlobalCameraPose& pose);
  void SetCameraFadeAlpha(double alpha);
  void ApplyCameraFade();

  SceneRuntimeContext& context_;
  StaticCameraTransforms staticCameraBase_{0, 0, 0, 0, 0, -1, 0, 1, 0, 1};  // of the scene's document
  StaticCameraTransforms staticCamera_{2, 2, 2, 0, 0, 0, 0, 1, 0, 1};       // in force, once the first frame began
  bool staticCameraStarted_ = false;

  std::unique_ptr<GlobalCameraPlayback> playback_;  // null without a flight
  SceneCamera* pathCamera_ = nullptr;
  std::shared_ptr<SceneNode> pathNode_;
  std::optional<BasePose> basePose_;  // only in flat scenes, which share the camera with their zoom and camera objects

  bool fadeEnabled_ = true;
  bool fadeLeftOut_ = false;
  double fadeAlpha_ = 0;
  std::weak_ptr<SceneNode> fadeNode_;
};

}  // namespace zadaradud
