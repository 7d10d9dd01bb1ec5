#pragma once

#include "Scene/SceneNode.h"

namespace zadaradud {

// Whether the node is the tree's root or hangs below it.
inline bool IsInside(const SceneNode* node, const SceneNode* tree) {
  while (node && node != tree) node = node->Parent();
  return node != nullptr;
}

}  // namespace zadaradud
