#include "Scene/Parse/Layers/LinkedPictures.h"

#include <string>
#include <utility>

#include "Runtime/Layers/EffectCards.h"
#include "Runtime/Layers/FitPictures.h"
#include "Runtime/Layers/HiddenLayers.h"
#include "Runtime/Layers/LayerFlags.h"
#include "Runtime/Layers/LayerNames.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/FitTextCard.h"
#include "Runtime/Texts/TextLayers.h"
#include "Scene/Parse/Effects/ChainParts.h"
#include "Scene/Parse/Layers/ImageLayer.h"
#include "Scene/Parse/Layers/LayerTargets.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

TextureFilter FilterOf(const Scene& scene, const SceneNode& node, const ImageLayerFlags& flags) {
  if (flags.noInterpolation) return TextureFilter::Nearest;
  const std::shared_ptr<SceneMaterial> material = node.mesh ? node.mesh->FirstMaterial() : nullptr;
  const SceneTexture* const texture =
      material && !material->textures.empty() ? Find(scene.textures, material->textures[0]) : nullptr;
  return texture ? texture->sample.magFilter : TextureFilter::Linear;
}

void MakePicture(ParseContext& ctx, std::int32_t id, const std::string& layer, SceneNode& node) {
  SceneRuntimeContext& runtime = *ctx.scene->runtime;
  if (const TextLayer* const text = runtime.texts->FindTextLayer(layer)) {
    const TextLayerRenderFrame frame = TextLayerRenderFrameForLayout(text->layout());
    const TextLayerRenderFrame drawn = runtime.cards->EffectFinal(layer) ? TextLayerEffectFrame(frame) : frame;
    FrameTextCamera(RegisterLayerComposite(ctx, id, node, TextCardTexelExtent(drawn.size), true,
                                           std::make_shared<SceneNode>(), TextureFilter::Linear),
                    drawn);
  } else if (const ImageLayerFlags* const flags = runtime.flags->ImageFlags(layer)) {
    const Vector2f size = runtime.layers->NodeSize(layer);
    FitCamera(RegisterLayerComposite(ctx, id, node, LayerPixelSize(ctx, size), flags->clampUvs, ctx.effectCameraNode,
                                     FilterOf(*ctx.scene, node, *flags)),
              LayerPictureArea(ctx, size));
    // A composition without effects has nothing to show on the screen, but others may show what lies behind it.
    const SceneCamera* const camera = ctx.scene->FindCamera(node.camera);
    if (node.suppressOwnDraw && !(camera && camera->effectLayer)) {
      node.suppressOwnDraw = false;
      node.compositeOnly = true;
    }
  }
}

}  // namespace

void MakeLinkedPictures(ParseContext& ctx) {
  Scene& scene = *ctx.scene;
  if (!ctx.linkedLayers.empty()) AddDivider(ctx);
  for (const std::int32_t id : std::exchange(ctx.linkedLayers, {})) {
    scene.compositeLayers.insert(id);
    if (!scene.runtime) continue;
    SceneRuntimeContext& runtime = *scene.runtime;
    const std::string layer = runtime.names->LayerNameForId(id);
    runtime.runtimeLayers->hidden.Build(layer);
    SceneNode* const node = runtime.nodes->FindNode(layer);
    if (!node || node->hasLayerComposite) continue;
    MakePicture(ctx, id, layer, *node);
    runtime.changes->MarkSceneGraphMutated("linked-picture");
  }
}

}  // namespace zadaradud
