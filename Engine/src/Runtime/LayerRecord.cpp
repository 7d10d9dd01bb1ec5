#include "Runtime/LayerRecord.h"

#include "Scene/SceneNode.h"

namespace zadaradud {

namespace {

Vector3f Turned(const Vector3f& v, const Vector3f& angles) {
  const Matrix4d turn = SceneNode::LocalTransOf({}, {1, 1, 1}, angles);
  Vector3f turned;
  for (int i = 0; i < 3; ++i)
    turned[i] = static_cast<float>(turn(i, 0) * v.x() + turn(i, 1) * v.y() + turn(i, 2) * v.z());
  return turned;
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
