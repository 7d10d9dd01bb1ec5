#include "Runtime/Layers/LayerRecord.h"

#include <cmath>

#include "Scene/SceneNode.h"

namespace zadaradud {

namespace {

// By an angle from the first axis towards the second.
void Turn(float& first, float& second, float angle) {
  if (angle == 0) return;
  const float sin = std::sin(angle), cos = std::cos(angle);
  const float turned = first * cos - second * sin;
  second = first * sin + second * cos;
  first = turned;
}

Vector3f Turned(Vector3f v, const Vector3f& angles) {
  Turn(v[1], v[2], angles.x());
  Turn(v[2], v[0], angles.y());
  Turn(v[0], v[1], angles.z());
  return v;
}

}  // namespace

Vector2f AnchorDirection(std::string_view anchorText) {
  const auto names = [&](std::string_view side) { return anchorText.find(side) != anchorText.npos; };
  return {names("left") ? 1.0f : names("right") ? -1.0f : 0.0f, names("bottom") ? 1.0f : names("top") ? -1.0f : 0.0f};
}

void ApplyAnchoredTransform(LayerRecord& layer) {
  if (!layer.node) return;
  SceneNode& node = *layer.node;
  NodeAlignmentBinding& alignment = layer.alignment;

  if (alignment.dirty || alignment.placedAngles != node.Rotation()) {
    alignment.dirty = false;
    alignment.placedAngles = node.Rotation();
    alignment.placedOrigin = alignment.authoredOrigin;
    const Vector2f direction = AnchorDirection(alignment.anchorText);
    if (layer.size && direction != Vector2f{}) {
      const Vector3f scale = alignment.originIsAnchor ? alignment.scale : alignment.scale - alignment.referenceScale;
      const Vector3f toCentre{direction.x() * layer.size->x() * scale.x() * 0.5f,
                              direction.y() * layer.size->y() * scale.y() * 0.5f, 0};
      alignment.placedOrigin = alignment.placedOrigin + Turned(toCentre, node.Rotation());
    }
  }
  node.SetTranslate(alignment.placedOrigin);
}

}  // namespace zadaradud
