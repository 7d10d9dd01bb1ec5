// Makes an effect of a layer: a few passes over the layer's whole picture, with buffers and copies between them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

#include "Scene/Parse/Materials/LayerTint.h"
#include "Utils/Linalg.h"

namespace zadaradud {

namespace wpscene {
struct WPImageEffect;
struct WPImageObject;
}  // namespace wpscene
class SceneImageEffectLayer;
class SceneNode;
class WPPuppetLayer;
struct LoadedMaterial;
struct ParseContext;
struct SceneImageEffect;

// The layer that effects are built for.
struct EffectOwner {
  const wpscene::WPImageObject& object;
  std::string name;      // as the runtime context knows it
  std::string chainKey;  // names the two targets that the effects take turns with
  std::shared_ptr<SceneNode> node;
  std::shared_ptr<SceneImageEffectLayer> chain;  // gets the effects
  Vector2i size;                                 // in pixels
  bool fullscreen = false;
  LayerMaterials& materials;  // those that follow the layer's colour and alpha
};

struct EffectOptions {
  bool tinted = true;          // the passes follow the layer's colour and alpha
  bool deferFog = false;       // a later effect draws the fog
  bool readsPrevious = false;  // every pass has the picture so far in its first slot, whatever its material says
  bool listed = false;         // scripts find the effect through the layer
  bool uniqueBuffers = false;  // no buffer is shared with another layer
  Vector2f modelScale{1, 1};   // for "g_AltModelMatrix"
  const WPPuppetLayer* puppet = nullptr;
};

// Tells the uniforms of one material of a pass whose layer it shows. A pass that draws a puppet in parts has several.
void SetPassData(ParseContext& ctx, const EffectOwner& owner, SceneNode& pass, std::uint32_t material,
                 const LoadedMaterial& loaded, const EffectOptions& options);

// `position` is the effect's place among the layer's. Null when a pass can't be loaded or there is none: then the chain
// is as it was.
std::shared_ptr<SceneImageEffect> BuildEffect(ParseContext& ctx, const EffectOwner& owner,
                                              const wpscene::WPImageEffect& effect, std::size_t position,
                                              const EffectOptions& options = {});

}  // namespace zadaradud
