// What every layer has: its node, its size, and the point that its origin stands for.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "Scene/LineOfSight.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class SceneNode;
enum class TextScreenAnchor : std::int32_t;

// The origin of a layer may be one of its corners or edges instead of its centre. The node is placed from this record,
// so that the corner stays where it is while the layer is resized, scaled and turned. Whoever writes a field that the
// place depends on sets dirty.
struct NodeAlignmentBinding {
  std::string anchorText;  // "topleft", "bottom" ...; empty for the centre
  Vector3f authoredOrigin;
  Vector3f scale{1, 1, 1};
  Vector3f referenceScale{1, 1, 1};  // at which the origin was the layer's centre
  bool originIsAnchor = false;       // the origin is the corner itself, at any scale
  bool dirty = true;
  Vector3f placedOrigin;  // the last result, and the rotation that it was worked out with
  Vector3f placedAngles;
  TextScreenAnchor screenAnchor{};  // the side of the screen that a text keeps to
};

// The record stays at its address until the layer is unregistered, so bindings keep a pointer to it.
struct LayerRecord {
  SceneNode* node = nullptr;       // the scene's; null while only the size is known
  NodeAlignmentBinding alignment;  // of the node
  std::optional<Vector2f> size;    // in scene units, without the scale
  std::optional<Box> box;          // around a model's vertices; the size is that of its front
};

// Moves the layer's node to where its anchor puts it. While nothing changed this costs a few comparisons.
void ApplyAnchoredTransform(LayerRecord& layer);

// From the point that the text names to the layer's centre: 1, 0 or -1 to the right and upwards.
Vector2f AnchorDirection(std::string_view anchorText);

}  // namespace zadaradud
