// Plain forms of what settings need of the runtime context, for the parts of it that have no source yet. They are weak:
// where the context does it itself, its own functions are linked.
#include <map>
#include <unordered_map>
#include <vector>

#include "Runtime/DynamicValue.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/NodeBindings.h"
#include "Runtime/NodeVec3Animation.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/ScriptSchedule.h"
#include "Runtime/SettingClocks.h"
#include "Runtime/TextLayers.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

struct Clock {
  std::string layer;
  SettingClocks::Playback playback;
};

struct TransformBinding {
  SceneNode* node;
  void (SceneNode::*set)(const Vector3f&);
  NodeBindings::Value value;
  NodeBindings::Animation animation;
};

struct ContextState {
  std::unordered_map<std::string, std::unique_ptr<DynamicValue>> declared, placeholders;
  bool applying = false;
  std::vector<Clock> clocks;
  std::map<std::string, SettingClocks::Playback, std::less<>> settingAnimations;
  int counter = 0;
  std::vector<TransformBinding> transforms;
};

ContextState& StateOf(const SceneRuntimeContext& context) {
  static std::map<std::weak_ptr<const void>, ContextState, std::owner_less<>> states;
  std::erase_if(states, [](const auto& state) { return state.first.expired(); });
  return states[context.livenessToken()];
}

void Assign(const RuntimeScalarValue& from, DynamicValue& to) {
  switch (from.kind) {
    case RuntimeScalarValue::Kind::Bool:
      return to.update(from.truth);
    case RuntimeScalarValue::Kind::Number:
      return to.update(from.number);
    case RuntimeScalarValue::Kind::Text:
      return to.update(from.text);
  }
}

}  // namespace

[[gnu::weak]] DynamicValue* LiveProperties::FindPropertyValue(std::string_view name) const {
  const auto property = values_.find(std::string(name));
  if (property == values_.end()) return nullptr;
  std::unique_ptr<DynamicValue>& value = StateOf(context_).declared[property->first];
  if (!value) {
    value = std::make_unique<DynamicValue>();
    Assign(property->second, *value);
  }
  return value.get();
}

[[gnu::weak]] DynamicValue* LiveProperties::FollowProperty(std::string_view name, const DynamicValue& fallback) {
  if (name.empty()) return nullptr;
  if (DynamicValue* value = FindPropertyValue(name)) return value;
  std::unique_ptr<DynamicValue>& value = StateOf(context_).placeholders[std::string(name)];
  if (!value) value = std::make_unique<DynamicValue>(fallback);
  return value.get();
}

[[gnu::weak]] bool LiveProperties::ApplyingProperties() const { return StateOf(context_).applying; }

[[gnu::weak]] std::vector<std::string> LiveProperties::ApplyProjectProperties(PropertyMap values) {
  values_ = std::move(values);
  StateOf(context_).applying = true;
  for (const auto& [name, value] : values_) Assign(value, *FindPropertyValue(name));
  StateOf(context_).applying = false;
  return {};
}

[[gnu::weak]] SettingClocks::Playback SettingClocks::RegisterScalarAnimation(std::string_view name,
                                                                             ScalarAnimation curve) {
  std::vector<Clock>& clocks = StateOf(context_).clocks;
  for (const Clock& clock : clocks)
    if (clock.layer == name && !curve.name.empty() && clock.playback->animation.name == curve.name)
      return clock.playback;
  clocks.push_back({std::string(name), std::make_shared<ScalarAnimationPlayback>(std::move(curve))});
  return clocks.back().playback;
}

[[gnu::weak]] SettingClocks::Playback SettingClocks::RegisterSettingClock(ScalarAnimation curve) {
  return RegisterScalarAnimation("<lock:" + std::to_string(++StateOf(context_).counter), std::move(curve));
}

[[gnu::weak]] std::string SettingClocks::RegisterSettingAnimation(Playback playback) {
  if (!playback) return {};
  const std::string key = "setting:" + std::to_string(++StateOf(context_).counter);
  StateOf(context_).settingAnimations[key] = std::move(playback);
  return key;
}

[[gnu::weak]] ScalarAnimationPlayback* SettingClocks::FindSettingAnimation(std::string_view key) const {
  const auto& animations = StateOf(context_).settingAnimations;
  const auto animation = animations.find(key);
  return animation == animations.end() ? nullptr : animation->second.get();
}

[[gnu::weak]] ScalarAnimationPlayback* SettingClocks::FindScalarAnimation(std::string_view layer,
                                                                          std::string_view name) const {
  for (const Clock& clock : StateOf(context_).clocks)
    if (clock.layer == layer && clock.playback->animation.name == name) return clock.playback.get();
  return nullptr;
}

[[gnu::weak]] void SettingClocks::AdvanceClocks(double dt) {
  for (const Clock& clock : StateOf(context_).clocks) clock.playback->Advance(dt);
}

[[gnu::weak]] void ScriptSchedule::RegisterScriptedValue(ScriptedDynamicValue*) {}
[[gnu::weak]] void ScriptSchedule::UnregisterScriptedValue(ScriptedDynamicValue*) {}

[[gnu::weak]] void NodeBindings::RegisterNodeTranslate(std::string, SceneNode* node, Value value, Animation animation) {
  StateOf(context_).transforms.push_back({node, &SceneNode::SetTranslate, std::move(value), std::move(animation)});
}
[[gnu::weak]] void NodeBindings::RegisterNodeScale(std::string, SceneNode* node, Value value, Animation animation) {
  StateOf(context_).transforms.push_back({node, &SceneNode::SetScale, std::move(value), std::move(animation)});
}
[[gnu::weak]] void NodeBindings::RegisterNodeRotation(std::string, SceneNode* node, Value value, Animation animation) {
  StateOf(context_).transforms.push_back({node, &SceneNode::SetRotation, std::move(value), std::move(animation)});
}

[[gnu::weak]] void NodeBindings::ApplyNodeTransformBindings() {
  for (const TransformBinding& binding : StateOf(context_).transforms) {
    if (binding.animation) binding.value->update(binding.animation->Value());
    (binding.node->*binding.set)(binding.value->getVec3());
  }
}

[[gnu::weak]] OwnTextWrite::OwnTextWrite(SceneRuntimeContext& context, const DynamicValue& value)
    : context_(context), value_(value) {}
[[gnu::weak]] OwnTextWrite::~OwnTextWrite() = default;

}  // namespace zadaradud
