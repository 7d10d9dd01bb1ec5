#include "Runtime/Texts/TextEffectGate.h"

#include <algorithm>

#include "Scene/SceneImageEffectLayer.h"
#include "Scene/Text/FiniteOr.h"
#include "Scene/Text/TextLayerState.h"
#include "Scene/Text/TextMesh.h"

namespace zadaradud {

TextMaterialKey TextMaterialKeyOf(const TextLayerState& state, bool depthTestAllowed) {
  return {TextUsesDistanceField(state),        state.style.outline,   state.style.blur, state.style.dropShadow,
          state.depthTest && depthTestAllowed, state.opaqueBackground};
}

bool TextEffectGate::AnyEffectVisible() const {
  return std::ranges::any_of(effects, [](const auto& effect) { return effect && effect->visible; });
}

void ApplyTextDrawMode(const TextEffectGate& gate, bool composite) {
  composite = composite && gate.effectLayer;
  if (gate.effectLayer) gate.effectLayer->bypassed = !composite;
  SceneNode* const node = gate.textNode;
  if (node && gate.effectLayer) {
    node->SetCamera(composite ? gate.compositeCamera : gate.directCamera);
    node->renderOverride = composite ? std::optional(Matrix4d::Identity()) : std::nullopt;
  }
  if (node && node->mesh && !node->mesh->materials.empty())
    node->mesh->materials[kTextCardSlot] = composite                          ? gate.backgroundCompositeMaterial
                                           : gate.currentKey.opaqueBackground ? gate.backgroundFillMaterial
                                                                              : nullptr;
  for (const std::shared_ptr<SceneMaterial>& material : gate.glyphMaterials) {
    if (!material) continue;
    const bool adds = gate.additiveGlyphs && !composite;
    material->blendMode = adds ? BlendMode::Additive : BlendMode::Translucent;
    material->constants["g_AddsLight"] = adds ? 1.0f : 0.0f;
  }
}

void PaintTextBackground(const TextEffectGate& gate, const TextLayerState& state, bool hdr) {
  const float brightness = hdr ? FiniteOr(state.backgroundBrightness, 1) : 1;
  if (SceneMaterial* const fill = gate.backgroundFillMaterial.get()) {
    fill->tint = state.backgroundColor;
    fill->brightness = brightness;
    fill->constants["g_Color"] = state.backgroundColor * brightness;
  }
  if (SceneMaterial* const seed = gate.backgroundCompositeMaterial.get()) {
    seed->constants["g_Background"] = state.backgroundColor;
    seed->constants["g_BackgroundBrightness"] = brightness;
    seed->constants["g_Fill"] = gate.currentKey.opaqueBackground ? 1.0f : 0.0f;
  }
}

}  // namespace zadaradud
