// Flights of the scene's own camera, from pose to pose. One path follows the other, and the picture fades in between.
#pragma once

#include <cstddef>
#include <nlohmann/json_fwd.hpp>
#include <vector>

#include "Utils/Linalg.h"

namespace zadaradud {

struct GlobalCameraPose {
  Vector3d eye;
  Vector3d center{0, 0, -1};  // the point that the camera looks at
  Vector3d up{0, 1, 0};
  double zoom = 1;
};

struct GlobalCameraKey {
  float timestamp = 0;  // in seconds from the start of the path; each is later than the one before
  GlobalCameraPose pose;
};

struct GlobalCameraPath {
  float duration = 0;  // in seconds, above 0
  std::vector<GlobalCameraKey> keys;
};

// Without what is switched off or can't be used; each path has a key.
std::vector<GlobalCameraPath> ParseGlobalCameraPaths(const nlohmann::json& document);

class GlobalCameraPlayback {
 public:
  explicit GlobalCameraPlayback(std::vector<GlobalCameraPath> paths) : paths_(std::move(paths)) {}

  bool Empty() const { return paths_.empty(); }
  GlobalCameraPose Sample() const;
  void Advance(double dt);   // in seconds
  double FadeAlpha() const;  // 1 where one path ends and the next begins, 0 from half a second away

 private:
  void StartNextPath();

  std::vector<GlobalCameraPath> paths_;
  std::size_t path_ = 0;
  std::size_t key_ = 0;  // the last one that was passed, or the first
  double time_ = 0;      // in the path
};

}  // namespace zadaradud
