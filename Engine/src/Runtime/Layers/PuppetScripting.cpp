// What scripts do to puppets. A layer without one has the empty handle, which gives the answers for that.
#include <algorithm>
#include <limits>
#include <nlohmann/json.hpp>
#include <utility>

#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/PuppetLayers.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/Parse/wpscene/PuppetAnimationLayers.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Scene.h"
#include "Utils/Json.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using Puppet = WPPuppetLayer;

// A verb on one animation layer.
struct Verb {
  std::string_view name;
  bool takesValue;
  double (*act)(Puppet& puppet, int index, double value);
};

template <auto operation>
constexpr Verb Plain(std::string_view name) {
  return {name, false, [](Puppet& puppet, int index, double) -> double { return (puppet.*operation)(index); }};
}
template <bool (Puppet::*set)(int, double)>
constexpr Verb Number(std::string_view name) {
  return {name, true, [](Puppet& puppet, int index, double value) -> double { return (puppet.*set)(index, value); }};
}
template <bool (Puppet::*set)(int, bool)>
constexpr Verb Switch(std::string_view name) {
  return {name, true, [](Puppet& puppet, int index, double on) -> double { return (puppet.*set)(index, on != 0); }};
}

constexpr Verb kVerbs[] = {
    Plain<&Puppet::fps>("fps"),
    Plain<&Puppet::rate>("rate"),
    Plain<&Puppet::frame>("frame"),
    Plain<&Puppet::blend>("blend"),
    Plain<&Puppet::blendTime>("blendtime"),
    Plain<&Puppet::frameCount>("frameCount"),
    Plain<&Puppet::play>("play"),
    Plain<&Puppet::stop>("stop"),
    Plain<&Puppet::pause>("pause"),
    Plain<&Puppet::destroyLayer>("destroy"),
    Plain<&Puppet::visible>("visible"),
    Plain<&Puppet::blendIn>("blendin"),
    Plain<&Puppet::blendOut>("blendout"),
    Plain<&Puppet::additive>("additive"),
    Plain<&Puppet::isPlaying>("isPlaying"),
    Number<&Puppet::setRate>("setRate"),
    Number<&Puppet::setFrame>("setFrame"),
    Number<&Puppet::setBlend>("setBlend"),
    Number<&Puppet::setBlendTime>("setBlendTime"),
    Switch<&Puppet::setVisible>("setVisible"),
    Switch<&Puppet::setBlendIn>("setBlendIn"),
    Switch<&Puppet::setBlendOut>("setBlendOut"),
    Switch<&Puppet::setAdditive>("setAdditive"),
};

// Null for what is no object.
json ObjectIn(std::string_view text) {
  json parsed = JsonNestsWithin(text) ? json::parse(text, nullptr, false) : json();
  return parsed.is_object() ? parsed : json();
}

// Layers that scripts make fade in and out unless their options say otherwise.
json DescribeAnimationLayer(const Puppet& puppet, bool descriptionIsJson, std::string_view animation,
                            std::string_view optionsText) {
  json options = ObjectIn(optionsText);
  options.emplace("blendin", true);
  options.emplace("blendout", true);
  if (!descriptionIsJson) {
    const std::int32_t id = puppet.animationIdNamed(animation).value_or(0);
    options["animation"] = id != 0 ? json(id) : json();
    return options;
  }
  json description = ObjectIn(animation);
  if (description.is_object()) description.update(options);
  return description;
}

}  // namespace

double PuppetLayers::PuppetAnimationControl(std::string_view layer, std::string_view target, std::string_view verb,
                                            std::optional<double> value, bool bySerial) {
  Puppet puppet = PuppetOf(layer);
  if (!puppet) return 0;
  if (verb == "layerCount") return static_cast<double>(puppet.layerCount());
  if (verb == "destroyNamed") return puppet.destroyLayersNamed(target);
  if (verb == "serialAt") {
    const bool isIndex = value && *value >= 0 && *value < std::numeric_limits<int>::max();
    return isIndex ? puppet.layerSerial(static_cast<int>(*value)) : -1;
  }

  const int index = puppet.findLayer(target, bySerial);
  if (verb == "index") return index;
  if (verb == "serial") return puppet.layerSerial(index);
  if (verb == "exists") return index >= 0;
  const Verb* const known = std::ranges::find(kVerbs, verb, &Verb::name);
  if (known == std::end(kVerbs) || (known->takesValue && !value)) return 0;
  return known->act(puppet, index, value.value_or(0));
}

std::string PuppetLayers::PuppetAnimationLayerName(std::string_view layer, std::string_view target,
                                                   bool bySerial) const {
  const Puppet puppet = PuppetOf(layer);
  return puppet.layerName(puppet.findLayer(target, bySerial));
}

std::int32_t PuppetLayers::CreatePuppetAnimationLayer(std::string_view layer, bool descriptionIsJson,
                                                      std::string_view animation, std::string_view options,
                                                      bool removeWhenFinished) {
  Puppet puppet = PuppetOf(layer);
  if (!puppet || animation.empty()) return -1;
  const json description = DescribeAnimationLayer(puppet, descriptionIsJson, animation, options);
  if (!wpscene::Member(description, "animation").is_number()) return -1;
  std::vector<Puppet::AnimationLayer> read;
  std::vector<json> written;
  wpscene::ParsePuppetAnimationLayers(json::array({description}), read, written);

  Puppet::LayerPlacement placement{.autosort = wpscene::Member(description, "autosort") == true};
  if (const json& index = wpscene::Member(description, "index"); index.is_number())
    placement.index = index.get<double>();
  return puppet.layerSerial(puppet.createLayer(read.front(), placement, removeWhenFinished));
}

std::size_t PuppetLayers::PuppetBoneCount(std::string_view layer) const { return PuppetOf(layer).boneCount(); }

std::int32_t PuppetLayers::PuppetBoneIndex(std::string_view layer, std::string_view bone) const {
  return PuppetOf(layer).boneIndex(bone);
}

std::int32_t PuppetLayers::PuppetBoneParentIndex(std::string_view layer, std::int32_t bone) const {
  return PuppetOf(layer).boneParent(bone);
}

std::optional<Matrix4d> PuppetLayers::PuppetBoneTransform(std::string_view layer, std::int32_t bone,
                                                          PuppetBoneSpace space) const {
  const Puppet puppet = PuppetOf(layer);
  if (static_cast<std::size_t>(bone) >= puppet.boneCount()) return std::nullopt;
  if (space == PuppetBoneSpace::Local) return puppet.localBones()[bone].Cast<double>();
  return context_.layers->NodeTransformMatrix(layer) * puppet.modelBones()[bone].Cast<double>();
}

bool PuppetLayers::SetPuppetBoneTransform(std::string_view layer, std::int32_t bone, PuppetBoneSpace space,
                                          const Matrix4d& m) {
  Puppet puppet = PuppetOf(layer);
  const bool held =
      space == PuppetBoneSpace::Local
          ? puppet.setLocalBone(bone, m.Cast<float>())
          : puppet.setModelBone(bone, (Inverse(context_.layers->NodeTransformMatrix(layer)) * m).Cast<float>());
  if (held && context_.scene && context_.scene->shaderValueUpdater)
    context_.scene->shaderValueUpdater->RefreshPuppetAttachments(puppet);
  return held;
}

bool PuppetLayers::ApplyPuppetBoneImpulse(std::string_view layer, std::int32_t bone, const Vector3d& linear,
                                          const Vector3d& angular) {
  return PuppetOf(layer).applyBoneImpulse(bone, linear, angular);
}

bool PuppetLayers::ResetPuppetBoneSimulation(std::string_view layer, std::int32_t bone) {
  return PuppetOf(layer).resetBoneSimulation(bone);
}

std::int32_t PuppetLayers::PuppetBlendShapeIndex(std::string_view layer, std::string_view shape) const {
  return PuppetOf(layer).blendShapeIndex(shape);
}

std::optional<float> PuppetLayers::PuppetBlendShapeWeight(std::string_view layer, std::int32_t shape) const {
  return PuppetOf(layer).blendShapeWeight(shape);
}

bool PuppetLayers::SetPuppetBlendShapeWeight(std::string_view layer, std::int32_t shape, float weight) {
  return PuppetOf(layer).setBlendShapeWeight(shape, weight);
}

}  // namespace zadaradud
