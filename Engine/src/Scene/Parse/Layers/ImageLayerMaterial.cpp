#include <utility>

#include "Scene/BehindTarget.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/Layers/ImageLayer.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Scene.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

bool Load(ParseContext& ctx, ImageLayer& layer, bool deferFog) {
  layer.material = {};
  layer.loaded = {};
  MaterialLoadOptions options;
  options.deferFog = deferFog;
  if (LoadMaterial(ctx, layer.object.material, layer.material, layer.loaded, options)) return true;
  ZLOG_ERROR("layer %d: the material cannot be loaded", layer.plan.id);
  return false;
}

// What the program was compiled with goes before what the material asks for.
bool HasCombo(const ImageLayer& layer, const std::string& name) {
  if (const auto used = layer.loaded.info.combos.find(name); used != layer.loaded.info.combos.end())
    return !used->second.empty() && used->second != "0";
  const auto asked = layer.object.material.combos.find(name);
  return asked != layer.object.material.combos.end() && asked->second != 0;
}

// Light falls on what the effects have made of the layer, so it becomes a pass of its own.
void MoveLightBehindEffects(ImageLayer& layer, bool lighting, bool reflection) {
  wpscene::WPMaterial& own = layer.object.material;
  wpscene::WPMaterial& lit = layer.litMaterial.emplace(own);
  lit.combos["LIGHTING"] = lighting;
  lit.combos["REFLECTION"] = reflection;
  lit.combos["PRELIGHTING"] = 1;
  // It lies on a quad, in the layer's place.
  for (const char* own : {"SKINNING", "SKINNING_ALPHA", "MORPHING", "EFFECTINPUT"}) lit.combos.erase(own);
  lit.cullmode = "nocull";
  own.combos["LIGHTING"] = own.combos["REFLECTION"] = 0;
  layer.fogComposite.reset();
  if (layer.colourBlend) lit.combos["BLENDMODE"] = layer.object.colorBlendMode;
  layer.colourBlend.reset();
}

}  // namespace

bool LoadImageLayerMaterial(ParseContext& ctx, ImageLayer& layer) {
  if (auto& combos = layer.object.material.combos; layer.needsChain && combos.contains("BLENDMODE"))
    combos["EFFECTINPUT"] = 1;
  // A puppet's own pass draws the fog. There is none between the viewer and the screen.
  if (!Load(ctx, layer, layer.fogComposite || layer.hasPuppetPass() || layer.object.fullscreen)) return false;
  if (!layer.loaded.info.fogDeferred) layer.fogComposite.reset();

  const bool lighting = HasCombo(layer, "LIGHTING"), reflection = HasCombo(layer, "REFLECTION");
  if (layer.needsChain && !layer.hasPuppetPass() && (lighting || reflection)) {
    MoveLightBehindEffects(layer, lighting, reflection);
    if (!Load(ctx, layer, ctx.scene->fogDistanceEnabled || ctx.scene->fogHeightEnabled)) return false;
  }
  layer.blendMode = layer.material.blendMode;
  layer.showsBackground = ReadsBackground(&layer.material);
  return true;
}

}  // namespace zadaradud
