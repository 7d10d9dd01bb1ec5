#pragma once

#include <memory>
#include <string>
#include <variant>
#include <vector>

namespace zadaradud {

class SceneNode;

// Draws a full-screen quad; its material's textures are what the pass reads.
struct ScenePostProcessPass {
  std::shared_ptr<SceneNode> node;
  std::string output;  // a render target or an alias
  // Above 0, "g_RenderVar0" follows the first input's size: (s / width, s / height, -s / width, -s / height).
  float texelStep = 0;
};

struct ScenePostProcessCopy {
  std::string source;
  std::string destination;
};

// Steps that follow the scene's own layers: bloom, camera fade, volumetric light, colour correction.
struct ScenePostProcess {
  std::string name;
  std::vector<std::variant<ScenePostProcessPass, ScenePostProcessCopy>> steps;
};

}  // namespace zadaradud
