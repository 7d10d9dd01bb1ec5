#include "Runtime/RuntimeCamera.h"

namespace zadaradud {

void RuntimeCamera::RegisterStaticCameraTransforms(const StaticCameraTransforms& transforms) {
  staticCameraBase_ = transforms;
}

void RuntimeCamera::StartStaticCamera() {
  if (staticCameraStarted_) return;
  staticCameraStarted_ = true;
  staticCamera_ = staticCameraBase_;
}

void RuntimeCamera::NoteZoom(double zoom) {
  staticCameraBase_.back() = zoom;
  if (staticCameraStarted_) staticCamera_.back() = zoom;
}

}  // namespace zadaradud
