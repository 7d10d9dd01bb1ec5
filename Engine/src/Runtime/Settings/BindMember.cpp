#include "Runtime/Settings/BindMember.h"

#include <nlohmann/json.hpp>
#include <type_traits>
#include <utility>

#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/KeyframedValue.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Settings/NodeTransformSettings.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using Playback = std::shared_ptr<ScalarAnimationPlayback>;

template <class Value>
std::unique_ptr<DynamicValue> Resolve(SceneRuntimeContext& context, const json& setting, const MemberOwner& owner,
                                      Playback clock) {
  if constexpr (std::is_same_v<Value, bool>)
    return ResolveBoolSetting(context, setting, owner.layer, owner.animationLayer);
  else if constexpr (std::is_same_v<Value, float>)
    return ResolveFloatSetting(context, setting, owner.layer, owner.animationLayer, std::move(clock));
  else
    return ResolveVec3Setting(context, setting, owner.layer, Vec3SettingSemantic::Plain, std::move(clock));
}

template <class Value>
std::shared_ptr<const NodeVec3Animation> KeyframesOf(SceneRuntimeContext& context, const json& setting,
                                                     std::string_view layer) {
  if constexpr (std::is_same_v<Value, Vector3f>) return ResolveVec3Animation(context, layer, setting);
  std::optional<ScalarAnimation> curve = ResolveScalarAnimation(setting, 0);
  if (!curve) return nullptr;
  const auto animation = std::make_shared<NodeVec3Animation>();
  animation->clock = context.clocks->RegisterScalarAnimation(layer, *curve);
  animation->lanes[0] = *std::move(curve);  // its own, also where the clock is that of another member
  return animation;
}

// What a script that computes the value sees as its animation.
Playback ScriptClock(SceneRuntimeContext& context, const json& setting) {
  for (std::size_t lane = 0; setting.contains("script") && lane < 3; ++lane)
    if (std::optional<ScalarAnimation> curve = ResolveScalarAnimation(setting, lane))
      return context.clocks->RegisterSettingClock(*std::move(curve));
  return nullptr;
}

template <class Value>
Value Read(const DynamicValue& value) {
  if constexpr (std::is_same_v<Value, bool>)
    return value.getBool();
  else if constexpr (std::is_same_v<Value, float>)
    return value.getFloat();
  else
    return value.getVec3();
}

}  // namespace

template <class Value>
std::unique_ptr<DynamicValue> ResolveMember(SceneRuntimeContext& context, const json& setting, const MemberOwner& owner,
                                            Keyframes keyframes) {
  if (keyframes == Keyframes::Played && !wpscene::SettingIsDriven(setting)) {
    if (auto animation = KeyframesOf<Value>(context, setting, owner.layer)) {
      if (setting.contains("script")) context.values->Own(Resolve<Value>(context, setting, owner, animation->clock));
      return std::make_unique<KeyframedValue>(context, std::move(animation), std::is_same_v<Value, Vector3f>);
    }
  }
  if (!wpscene::HasAnyOf(setting, {"user", "script"})) return nullptr;
  return Resolve<Value>(context, setting, owner, ScriptClock(context, setting));
}

template <class Value>
void BindMember(SceneRuntimeContext& context, const json& setting, const MemberOwner& owner,
                std::function<void(Value)> write, Keyframes keyframes) {
  context.values->RegisterDynamicValueListener(
      ResolveMember<Value>(context, setting, owner, keyframes),
      [write = std::move(write)](const DynamicValue& value) { write(Read<Value>(value)); }, true);
}

template std::unique_ptr<DynamicValue> ResolveMember<float>(SceneRuntimeContext&, const json&, const MemberOwner&,
                                                            Keyframes);
template std::unique_ptr<DynamicValue> ResolveMember<Vector3f>(SceneRuntimeContext&, const json&, const MemberOwner&,
                                                               Keyframes);
template void BindMember(SceneRuntimeContext&, const json&, const MemberOwner&, std::function<void(bool)>, Keyframes);
template void BindMember(SceneRuntimeContext&, const json&, const MemberOwner&, std::function<void(float)>, Keyframes);
template void BindMember(SceneRuntimeContext&, const json&, const MemberOwner&, std::function<void(Vector3f)>,
                         Keyframes);

}  // namespace zadaradud
