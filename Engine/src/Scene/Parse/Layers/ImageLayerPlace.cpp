#include "Runtime/Layers/LayerRecord.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/Layers/ImageLayer.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

Vector3f ToVector(const std::array<float, 3>& values) { return {values[0], values[1], values[2]}; }

// Covers the canvas wherever the author put it. Its children stay in the frame that the author meant.
void PlaceOnWholeCanvas(const ParseContext& ctx, const wpscene::WPImageObject& object, SceneNode& node) {
  node.SetChildFrame(SceneNode::LocalTransOf(ToVector(object.origin), ToVector(object.scale), ToVector(object.angles)));
  node.SetAbsolute(true);
  node.SetTranslate({static_cast<float>(ctx.canvasWidth) / 2, static_cast<float>(ctx.canvasHeight) / 2, 0});
  node.SetScale({1, 1, 1});
  node.SetRotation({0, 0, 0});
}

// From the point that the author placed to the layer's centre.
Vector3f AnchorOffset(const wpscene::WPImageObject& object, const Vector2f& size) {
  const Vector2f half = AnchorDirection(object.alignment) * 0.5f;
  const Vector4d offset{half.x() * object.scale[0] * size.x(), half.y() * object.scale[1] * size.y(), 0, 1};
  const Vector4d turned = SceneNode::LocalTransOf({}, {1, 1, 1}, ToVector(object.angles)) * offset;
  return Vector3d{turned.x(), turned.y(), turned.z()}.Cast<float>();
}

}  // namespace

void PlaceImageLayer(ParseContext& ctx, const ImageLayer& layer, SceneNode& node) {
  const wpscene::WPImageObject& object = layer.object;
  const bool anchored = !object.fullscreen && AnchorDirection(object.alignment) != Vector2f{};
  if (object.fullscreen) PlaceOnWholeCanvas(ctx, object, node);

  SceneRuntimeContext* const runtime = ctx.scene->runtime.get();
  if (!runtime) {
    if (anchored) node.SetTranslate(ToVector(object.origin) + AnchorOffset(object, layer.size));
    return;
  }
  const Vector3f anchor = node.Translate();  // a new size puts the node back to where the author had it
  runtime->layers->RegisterNodeSize(layer.plan.name, layer.size);
  if (object.fullscreen || anchored)
    runtime->layers->SetNodeAnchorAlignment(layer.plan.name, object.fullscreen ? "center" : object.alignment, anchor);
}

}  // namespace zadaradud
