#pragma once

#include "Scene/SceneNode.h"

namespace zadaradud {

// Whether the node is seen inside a layer whose picture others may show, and that one itself there: in its picture,
// hiding the layer changes nothing.
inline bool IsSeenInPicture(const SceneNode& node) {
  const SceneNode* at = &node;
  while (at && at->visible && !at->hasLayerComposite) at = at->Parent();
  return at && at->hasLayerComposite;
}

// Whether the node is seen inside a composition above it, and that one in a picture that others may show.
inline bool IsSeenIn(const SceneNode& node, const SceneNode& composition) {
  const SceneNode* at = &node;
  while (at && at->visible && at != &composition) at = at->Parent();
  return at == &composition && IsSeenInPicture(composition);
}

// Whether anybody sees the node.
inline bool IsSeen(const SceneNode& node) { return node.VisibleInTree() || IsSeenInPicture(node); }

}  // namespace zadaradud
