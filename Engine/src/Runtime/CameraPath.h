// Flights of a perspective camera: where it is and what it looks at follow curves. One path follows the other.
#pragma once

#include <array>
#include <cstddef>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <string_view>
#include <vector>

#include "Runtime/Settings/ScalarAnimation.h"

namespace zadaradud {

class SceneCamera;
class SceneNode;

struct CameraPath {
  std::array<ScalarAnimation, 3> eye;
  std::array<ScalarAnimation, 3> center;  // the point that the camera looks at
  std::array<ScalarAnimation, 3> up;
  std::optional<ScalarAnimation> fov;  // in degrees
  double duration = 0;                 // in seconds, above 0
  bool loop = false;                   // repeats itself instead of handing over to the next
};

// Without the paths that are switched off or incomplete.
std::vector<CameraPath> ParseCameraPaths(const nlohmann::json& document);

class CameraPathPlayback {
 public:
  // The mode "random" draws the next path; any other takes them in order.
  CameraPathPlayback(std::vector<CameraPath> paths, std::string_view mode);

  bool Empty() const { return paths_.empty(); }
  std::size_t Index() const { return index_; }
  double Time() const { return time_; }  // in the current path

  void Advance(double dt);  // in seconds
  // Places the node and sets the camera's field of view. A view without a direction changes nothing.
  void Apply(SceneNode& node, SceneCamera& camera) const;

 private:
  std::vector<CameraPath> paths_;
  std::size_t index_ = 0;
  double time_ = 0;
  bool random_ = false;
};

}  // namespace zadaradud
