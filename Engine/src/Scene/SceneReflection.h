#pragma once

#include <memory>

namespace zadaradud {

class SceneCamera;
class SceneNode;

// The mirror image of the scene that materials read as "_rt_Reflection".
struct SceneReflection {
  bool active = false;                        // part of the current render graph
  const SceneCamera* sourceCamera = nullptr;  // the main camera at the last update
  std::shared_ptr<SceneCamera> camera;        // null until first needed
  std::shared_ptr<SceneNode> node;            // carries the camera
};

}  // namespace zadaradud
