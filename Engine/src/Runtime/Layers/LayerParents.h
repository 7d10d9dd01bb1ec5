// Hangs layers on other layers, or on the bones of their puppets.
#pragma once

#include <optional>
#include <string_view>

#include "Utils/Linalg.h"

namespace zadaradud {

class SceneRuntimeContext;
class WPPuppetLayer;

class LayerParents {
 public:
  explicit LayerParents(SceneRuntimeContext& context) : context_(context) {}

  // An empty parent is the scene's root. An attachment of -1 hangs the layer on the parent itself. False for
  // a parent that can't be; also when the layer would lie too deep among compose layers, and went to the root instead.
  bool SetNodeParent(std::string_view layer, std::string_view parent, int attachment, bool keepWorldTransform);

  // LayerAttachments.cpp
  int NodeAttachmentIndex(std::string_view layer, std::string_view attachment) const;  // -1 for none
  Matrix4d NodeAttachmentMatrix(std::string_view layer, int attachment) const;
  // From the attachment into the texture of another layer.
  std::optional<Matrix3d> AttachmentToTexture(std::string_view textureLayer, std::string_view puppetLayer,
                                              int attachment) const;
  void RefreshPuppetAttachments(const WPPuppetLayer& puppet);

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
