// The camera that scripts place by hand, the flights over the whole scene, and the fade between them.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

namespace zadaradud {

class GlobalCameraPlayback;
class SceneCamera;
class SceneNode;
class SceneRuntimeContext;

// Eye, centre and up, three numbers each, and the zoom.
using StaticCameraTransforms = std::array<double, 10>;

class RuntimeCamera {
 public:
  enum Part : std::uint32_t { kEye = 1, kCenter = 2, kUp = 4, kZoom = 8 };

  explicit RuntimeCamera(SceneRuntimeContext& context) : context_(context) {}

  void RegisterStaticCameraTransforms(const StaticCameraTransforms& transforms);
  void StartStaticCamera();  // the first call counts
  bool SetStaticCameraTransforms(const StaticCameraTransforms& transforms, std::uint32_t parts);
  const StaticCameraTransforms& staticCameraTransforms() const { return staticCamera_; }
  void NoteZoom(double zoom);  // that the scene's camera got otherwise

  void RegisterGlobalCameraPaths(SceneCamera* camera, std::shared_ptr<SceneNode> node,
                                 std::unique_ptr<GlobalCameraPlayback> playback);
  void ApplyGlobalCameraPaths(double dt);
  void RestoreGlobalCameraBase();
  bool GlobalCameraPathsActive() const;  // also while a camera object has the view

  void SetCameraFadeEnabled(bool on);
  void RegisterCameraFadeNode(std::shared_ptr<SceneNode> node);
  bool HasCameraFadeNode() const;

 private:
  SceneRuntimeContext& context_;
  StaticCameraTransforms staticCameraBase_{};  // of the scene's document
  StaticCameraTransforms staticCamera_{};      // in force, once the first frame began
  bool staticCameraStarted_ = false;
};

}  // namespace zadaradud
