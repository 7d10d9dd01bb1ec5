#include "Scene/Parse/Layers/LayerPuppet.h"

#include <algorithm>
#include <limits>
#include <nlohmann/json.hpp>

#include "Runtime/Layers/PuppetLayers.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/BindMember.h"
#include "Scene/Parse/Models/WPMdl.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Scene.h"

namespace zadaradud {
namespace {

using CollisionBox = ParseContext::ParticleLinkTarget::Box;

template <class Value, class Taken>
void Follow(SceneRuntimeContext& runtime, const ParsedLayer& layer, int index, const nlohmann::json& setting,
            bool (WPPuppetLayer::*set)(int, Taken)) {
  // Scripts may put layers below it or take them away: its serial, not its place, says which it is.
  BindMember<Value>(runtime, setting, {layer.name, index},
                    [puppet = layer.puppetLayer, serial = "#" + std::to_string(index), set](Value value) mutable {
                      (puppet.*set)(puppet.findLayer(serial, true), value);
                    });
}

void BindPuppetAnimationLayerSettings(SceneRuntimeContext& runtime, const ParsedLayer& layer, int index,
                                      const nlohmann::json& written) {
  Follow<bool>(runtime, layer, index, wpscene::Member(written, "visible"), &WPPuppetLayer::setVisible);
  Follow<float>(runtime, layer, index, wpscene::Member(written, "rate"), &WPPuppetLayer::setRate);
  Follow<float>(runtime, layer, index, wpscene::Member(written, "blend"), &WPPuppetLayer::setBlend);
}

std::vector<CollisionBox> BoxAroundVertices(const WPMdl& model) {
  const std::optional<Box> box = ModelBounds(model);
  if (!box) return {};
  return {{(box->high - box->low) * 0.5, linalg::Translation((box->high + box->low) * 0.5)}};
}

}  // namespace

void StartPuppet(ParseContext& ctx, ParsedLayer& layer, const WPMdl& model, WPPuppetLayer::CompositionKind kind,
                 const std::vector<WPPuppetLayer::AnimationLayer>& animationLayers,
                 const std::vector<nlohmann::json>& written) {
  if (!model.puppet) return;
  layer.puppet = model.puppet;
  layer.puppetLayer = WPPuppetLayer(model.puppet, kind);
  layer.puppetLayer.prepared(animationLayers);
  SceneRuntimeContext* const runtime = ctx.scene->runtime.get();
  if (!runtime) return;
  runtime->puppets->RegisterPuppetLayer(layer.name, layer.puppetLayer);
  for (std::size_t i = 0; i < std::min(animationLayers.size(), written.size()); ++i)
    BindPuppetAnimationLayerSettings(*runtime, layer, static_cast<int>(i), written[i]);
}

std::optional<Box> ModelBounds(const WPMdl& model) {
  constexpr double kFar = std::numeric_limits<double>::infinity();
  Vector3d low{kFar, kFar, kFar}, high = -low;
  for (const WPMdl::Mesh& mesh : model.meshes)
    for (const Vector3f& position : mesh.positions)
      for (int axis = 0; axis < 3; ++axis) {
        low[axis] = std::min<double>(low[axis], position[axis]);
        high[axis] = std::max<double>(high[axis], position[axis]);
      }
  return AllFinite(high - low) ? std::optional(Box{low, high}) : std::nullopt;
}

std::vector<CollisionBox> ModelCollisionBoxes(const WPMdl& model) {
  std::vector<CollisionBox> boxes;
  for (std::size_t i = 0; model.puppet && i < model.puppet->bones.size(); ++i) {
    const WPPuppet::Bone& bone = model.puppet->bones[i];
    if (bone.hasHitBox && SquaredNorm(bone.hitBoxSize) >= 0.01f)
      boxes.push_back({bone.hitBoxSize.Cast<double>(), bone.hitBoxMatrix.Cast<double>(), static_cast<std::int32_t>(i)});
  }
  return boxes.empty() ? BoxAroundVertices(model) : boxes;
}

void OfferToParticles(ParseContext& ctx, const ParsedLayer& layer, const WPMdl& model) {
  if (layer.id == 0) return;
  ParseContext::ParticleLinkTarget& target = ctx.particleLinkTargets[layer.id];
  target.node = layer.node;
  target.boxes = ModelCollisionBoxes(model);
  target.puppet = layer.puppetLayer;
  target.boxesOnBones = model.puppet != nullptr;
}

}  // namespace zadaradud
