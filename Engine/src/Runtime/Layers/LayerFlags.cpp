#include "Runtime/Layers/LayerFlags.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "Runtime/Bindings/MaterialTint.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/PuppetLayers.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

namespace {

using Flag = bool ImageLayerFlags::*;

Flag FindSwitch(std::string_view flag) {
  static constexpr std::pair<std::string_view, Flag> switches[] = {
      {"perspective", &ImageLayerFlags::perspective},
      {"copybackground", &ImageLayerFlags::copyBackground},
      {"nointerpolation", &ImageLayerFlags::noInterpolation},
      {"clampuvs", &ImageLayerFlags::clampUvs},
      {"ledsource", &ImageLayerFlags::ledSource},
      {"castshadow", &ImageLayerFlags::castShadow},
  };
  const auto found = std::ranges::find(switches, flag, &std::pair<std::string_view, Flag>::first);
  return found == std::end(switches) ? nullptr : found->second;
}

}  // namespace

void LayerFlags::RegisterImageLayerFlags(std::string name, SceneNode* node, const ImageLayerFlags& flags,
                                         std::vector<std::shared_ptr<SceneMaterial>> materials) {
  if (!name.empty()) imageLayerFlags_[std::move(name)] = {flags, node, std::move(materials)};
}

const ImageLayerFlags* LayerFlags::ImageFlags(std::string_view name) const {
  const ImageLayerFlagBinding* const binding = Find(imageLayerFlags_, name);
  return binding ? &binding->flags : nullptr;
}

bool LayerFlags::ShowsBackground(std::string_view name) const {
  const ImageLayerFlagBinding* const binding = Find(imageLayerFlags_, name);
  return binding && binding->node;
}

std::optional<double> LayerFlags::NodeLayerFlag(std::string_view name, std::string_view flag) const {
  const ImageLayerFlagBinding* const binding = Find(imageLayerFlags_, name);
  if (!binding) return std::nullopt;
  if (flag == "brightness") return binding->flags.brightness;
  if (flag == "colorBlendMode") return binding->flags.colorBlendMode;
  const Flag member = FindSwitch(flag);
  return member ? std::optional(binding->flags.*member ? 1.0 : 0.0) : std::nullopt;
}

bool LayerFlags::SetNodeLayerFlag(std::string_view name, std::string_view flag, double value) {
  ImageLayerFlagBinding* const binding = Find(imageLayerFlags_, name);
  if (!binding) return false;
  if (flag == "brightness") {
    const float brightness = static_cast<float>(value);
    if (!std::isfinite(brightness)) return true;
    binding->flags.brightness = value;
    for (const std::shared_ptr<SceneMaterial>& material : binding->materials)
      if (material) ApplyMaterialBrightness(*material, brightness);
    return true;
  }
  if (flag == "colorBlendMode") {
    using Limits = std::numeric_limits<std::int32_t>;
    if (std::isfinite(value))
      binding->flags.colorBlendMode =
          static_cast<std::int32_t>(std::clamp<double>(value, Limits::min(), Limits::max()));
    return true;
  }

  const Flag member = FindSwitch(flag);
  if (!member) return false;
  const bool on = value != 0 && !std::isnan(value);
  const bool changed = std::exchange(binding->flags.*member, on) != on;
  if (changed && member == &ImageLayerFlags::copyBackground && binding->node) {
    SceneNode& node = *binding->node;
    node.noCopyBackground = !on;
    // Its effects then begin with nothing.
    const SceneCamera* const camera = context_.scene ? context_.scene->FindCamera(node.camera) : nullptr;
    if (camera && camera->effectLayer) {
      node.suppressOwnDraw = !on;
      camera->effectLayer->onlyEffects = on;
      camera->effectLayer->bypassed = false;
    }
    context_.changes->MarkSceneGraphMutated("layer-flag");
  }
  return true;
}

void LayerFlags::RegisterModelFlags(std::string name, bool rootMotion, bool castShadow) {
  if (!name.empty()) modelFlags_[std::move(name)] = {rootMotion, castShadow};
}

std::optional<bool> LayerFlags::ModelFlag(std::string_view name, std::string_view flag) const {
  const ModelFlags* const flags = Find(modelFlags_, name);
  if (flags && flag == "rootmotion") return flags->rootMotion;
  if (flags && flag == "castshadow") return flags->castShadow;
  return std::nullopt;
}

bool LayerFlags::SetModelFlag(std::string_view name, std::string_view flag, bool value) {
  ModelFlags* const flags = Find(modelFlags_, name);
  if (!flags) return false;
  if (flag == "rootmotion") {
    flags->rootMotion = value;
    context_.puppets->SetPuppetRootMotion(name, value);
    return true;
  }
  if (flag != "castshadow") return false;
  if (std::exchange(flags->castShadow, value) == value) return true;
  if (SceneNode* const node = context_.nodes->FindNode(name)) node->castShadow = value;
  context_.changes->InvalidateShadowCasters();
  return true;
}

void LayerFlags::ForgetLayer(std::string_view layer) {
  Erase(imageLayerFlags_, layer);
  Erase(modelFlags_, layer);
}

}  // namespace zadaradud
