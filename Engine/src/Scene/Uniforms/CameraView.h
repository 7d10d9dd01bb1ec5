#pragma once

#include <optional>

#include "Scene/Uniforms/FlatTransform.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class Scene;
class SceneCamera;

// Whose eye the parallax of a camera's draws is measured from: things cast their shadows, and are mirrored, from where
// the viewer sees them.
const SceneCamera& ViewerOf(const SceneCamera& camera, const Scene& scene);

// The matrices of the camera that draws are seen by. Nothing moves while a frame is drawn, so as long as one draw after
// the other is seen by the same camera, they are worked out once.
class CameraView {
 public:
  void BeginDraw() { drawing_ = true, camera_ = nullptr; }
  void EndDraw() { drawing_ = false; }

  // In a window, only the part of the picture that the scene frames is drawn.
  void LookThrough(const SceneCamera& camera, const Scene& scene, bool windowed) {
    if (!drawing_ || camera_ != &camera || windowed_ != windowed) Turn(camera, scene, windowed);
  }

  const Matrix4d& Projection() const { return *projection_; }         // from the world to the picture
  const std::optional<FlatTransform>& Flat() const { return flat_; }  // the same, where it is flat
  const Vector3d& Eye() const { return eye_; }

 private:
  void Turn(const SceneCamera& camera, const Scene& scene, bool windowed);

  const SceneCamera* camera_ = nullptr;
  const Matrix4d* projection_ = nullptr;  // the camera's own
  std::optional<FlatTransform> flat_;
  Vector3d eye_;
  bool windowed_ = false;
  bool drawing_ = false;
};

}  // namespace zadaradud
