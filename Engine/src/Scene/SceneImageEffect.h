#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "Utils/Linalg.h"

namespace zadaradud {

class SceneNode;

// One pass of an effect.
struct SceneImageEffectNode {
  std::string target;
  std::shared_ptr<SceneNode> node;  // its mesh's first material is the pass's; a puppet's parts have others beside it

  // The names as they were built, from which every resolution starts afresh.
  bool namesSaved = false;
  std::string savedTarget;
  std::vector<std::vector<std::string>> savedTextures;  // by material

  bool tinted = false;  // it is given the layer's colour and opacity
};

// One effect of a layer's chain: passes with copies between them.
struct SceneImageEffect {
  // Copies one render target to another before the pass with the index beforePass, or after the last one.
  struct Command {
    std::string destination;
    std::string source;
    std::int32_t beforePass = 0;
    bool namesSaved = false;
    std::string savedDestination;
    std::string savedSource;
  };

  // What a script can run by name.
  struct Function {
    struct Clear {
      std::string target;
      Vector4f colour;
    };
    std::string name;
    std::vector<Clear> clears;
  };

  std::vector<Command> commands;
  std::vector<Function> functions;
  std::vector<SceneImageEffectNode> passes;  // in drawing order
  bool visible = true;
  bool ownAlpha = false;  // but "g_UserAlpha" is a setting of the effect
  bool fallback = false;  // drawn only while no other effect of the layer is visible, or none of them tints the picture
  bool active = true;     // drawn at present; worked out by the layer
};

}  // namespace zadaradud
