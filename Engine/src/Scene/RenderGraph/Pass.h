#pragma once

namespace zadaradud {
class SceneNode;
}

namespace zadaradud::rg {

// What a pass node does. The node's type tells which payload it is: ClearPass, CopyPass, DrawPass or VirtualPass.
struct Pass {
  // Every description starts with it.
  struct Origin {
    SceneNode* owner = nullptr;  // the layer that the pass belongs to; null outside any layer
    bool reflection = false;     // the pass belongs to the view of the planar reflection
  };

  virtual ~Pass() = default;
};

struct VirtualPass final : Pass {};

}  // namespace zadaradud::rg
