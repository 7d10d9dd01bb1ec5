#include "Runtime/Settings/NodeTransformSettings.h"

#include <algorithm>
#include <array>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <utility>

#include "Runtime/Bindings/NodeBindings.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/NodeVec3Animation.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Runtime/Settings/SettingReaders.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud {

using nlohmann::json;

namespace {

using Playback = std::shared_ptr<ScalarAnimationPlayback>;

struct Vec3Timeline {
  std::array<ScalarAnimation, 3> lanes;
  Vector3f offsets;
  std::size_t firstAnimated = 3;  // 3 for none
  double longestLane = 0;         // in frames, up to the last keyframe
  std::string parentKey;          // the transform whose clock it shares; empty for its own
};

std::string ReadParentKey(const json& animation) {
  const json::json_pointer path("/options/parent/key");
  if (!animation.contains(path)) return {};
  const json& key = animation.at(path);
  return key.is_string() ? key.get<std::string>() : std::string();
}

std::optional<Vec3Timeline> ReadVec3Timeline(const json& setting) {
  const auto animation = setting.find("animation");
  if (animation == setting.end() || !animation->is_object()) return std::nullopt;
  const auto relativeFlag = animation->find("relative");
  const bool relative = relativeFlag != animation->end() && *relativeFlag == true;

  Vec3Timeline timeline;
  const Vector3f base = parse_vec3(setting);
  if (relative) timeline.offsets = base;
  for (std::size_t i = 0; i < timeline.lanes.size(); ++i) {
    ScalarAnimation& lane = timeline.lanes[i];
    if (std::optional<ScalarAnimation> curve = ResolveScalarAnimation(setting, i)) {
      lane = std::move(*curve);
      timeline.firstAnimated = std::min(timeline.firstAnimated, i);
      timeline.longestLane = std::max(timeline.longestLane, lane.keyframes.back().frame);
      if (relative) lane.baseValue = 0;
    } else {
      lane.baseValue = relative ? 0 : base[i];
    }
  }
  if (timeline.firstAnimated == timeline.lanes.size()) return std::nullopt;
  timeline.parentKey = ReadParentKey(*animation);
  return timeline;
}

// What drives the clock of a timeline: its first curve, at least as long as what it has to play.
ScalarAnimation ClockCurve(const Vec3Timeline& timeline, double lengthByDefault) {
  ScalarAnimation curve = timeline.lanes[timeline.firstAnimated];
  if (!(curve.length > 0)) curve.length = lengthByDefault;
  return curve;
}

std::shared_ptr<NodeVec3Animation> MakeAnimation(Vec3Timeline timeline, Playback clock) {
  for (ScalarAnimation& lane : timeline.lanes) lane.mode = ScalarAnimationMode::Single;
  return std::make_shared<NodeVec3Animation>(
      NodeVec3Animation{std::move(clock), std::move(timeline.lanes), timeline.offsets});
}

constexpr std::size_t transformCount = 3;
constexpr std::array<std::string_view, transformCount> transformKeys = {"origin", "scale", "angles"};
using Timelines = std::array<std::optional<Vec3Timeline>, transformCount>;

// The transform whose clock each one runs by: the end of its chain of parents, or itself when the chain has no end.
std::size_t ClockOwner(const Timelines& timelines, std::size_t transform) {
  std::size_t at = transform;
  for (std::size_t links = 0; links < transformCount; ++links) {
    const auto key = std::ranges::find(transformKeys, timelines[at]->parentKey);
    const std::size_t parent = key - transformKeys.begin();
    if (parent == transformCount || !timelines[parent]) return at;
    at = parent;
  }
  return transform;
}

std::array<Playback, transformCount> RegisterClocks(SceneRuntimeContext& context, std::string_view name,
                                                    const Timelines& timelines) {
  std::array<std::size_t, transformCount> owners{};
  std::array<double, transformCount> lengths{};
  for (std::size_t i = 0; i < transformCount; ++i) {
    if (!timelines[i]) continue;
    owners[i] = ClockOwner(timelines, i);
    lengths[owners[i]] = std::max(lengths[owners[i]], timelines[i]->longestLane);
  }

  std::array<Playback, transformCount> clocks;
  for (std::size_t i = 0; i < transformCount; ++i) {
    if (timelines[i] && owners[i] == i)
      clocks[i] = context.clocks->RegisterScalarAnimation(name, ClockCurve(*timelines[i], lengths[i]));
  }
  for (std::size_t i = 0; i < transformCount; ++i)
    if (timelines[i]) clocks[i] = clocks[owners[i]];
  return clocks;
}

}  // namespace

void RegisterNodeTransformSettings(SceneRuntimeContext& context, SceneNode* node, std::string_view name,
                                   const json& origin, const json& scale, const json& angles, bool readTimelines) {
  if (!node) return;
  const std::array<const json*, transformCount> settings = {&origin, &scale, &angles};

  std::array<bool, transformCount> live{};
  Timelines timelines;
  for (std::size_t i = 0; i < transformCount; ++i) {
    live[i] = settings[i]->contains("script") || settings[i]->contains("user");
    // A script without "update" leaves the layer to the keyframes beside it, which it may play.
    if (readTimelines && !wpscene::SettingIsDriven(*settings[i])) timelines[i] = ReadVec3Timeline(*settings[i]);
  }
  const std::array<Playback, transformCount> clocks = RegisterClocks(context, name, timelines);

  // A script that computes a setting may play the keyframes beside it.
  std::array<Playback, transformCount> scriptClocks;
  for (std::size_t i = 0; i < transformCount; ++i) {
    if (!settings[i]->contains("script")) continue;
    if (timelines[i])
      scriptClocks[i] = clocks[i];
    else if (const std::optional<Vec3Timeline> timeline = ReadVec3Timeline(*settings[i]))
      scriptClocks[i] = context.clocks->RegisterSettingClock(ClockCurve(*timeline, timeline->longestLane));
  }

  constexpr std::array bind = {&NodeBindings::RegisterNodeTranslate, &NodeBindings::RegisterNodeScale,
                               &NodeBindings::RegisterNodeRotation};
  constexpr std::array semantics = {Vec3SettingSemantic::Plain, Vec3SettingSemantic::Plain,
                                    Vec3SettingSemantic::Angles};
  for (std::size_t i = 0; i < transformCount; ++i) {
    if (!live[i] && !timelines[i]) continue;
    std::unique_ptr<DynamicValue> value =
        ResolveVec3Setting(context, *settings[i], name, semantics[i], std::move(scriptClocks[i]));
    std::shared_ptr<NodeVec3Animation> animation;
    if (timelines[i]) animation = MakeAnimation(std::move(*timelines[i]), clocks[i]);
    ((*context.nodeBindings).*bind[i])(std::string(name), node, std::move(value), std::move(animation));
  }
}

std::shared_ptr<NodeVec3Animation> ResolveVec3Animation(SceneRuntimeContext& context, std::string_view name,
                                                        const json& setting) {
  std::optional<Vec3Timeline> timeline = ReadVec3Timeline(setting);
  if (!timeline) return nullptr;
  Playback clock = context.clocks->RegisterScalarAnimation(name, ClockCurve(*timeline, timeline->longestLane));
  return MakeAnimation(std::move(*timeline), std::move(clock));
}

}  // namespace zadaradud
