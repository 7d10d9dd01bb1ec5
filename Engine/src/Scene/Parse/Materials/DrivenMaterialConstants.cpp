#include "Scene/Parse/Materials/DrivenMaterialConstants.h"

#include <algorithm>
#include <map>
#include <nlohmann/json.hpp>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/Materials/MaterialConstantTimelines.h"
#include "Scene/Parse/Materials/MaterialConstants.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Scene.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using Playback = std::shared_ptr<ScalarAnimationPlayback>;
using ConstantAnimation = std::shared_ptr<const MaterialConstantAnimation>;

// The constants that share one clock.
struct GroupSpan {
  ConstantClockGroup group;
  const MaterialConstantAnimationSource* leader = nullptr;  // its curve is the clock's
  double length = 0;                                        // in frames, of the longest member
  std::vector<std::string> members;
};

// In the order in which their clocks are registered: first the groups that cannot follow.
using GroupSpans = std::map<std::pair<bool, std::string>, GroupSpan>;

// A user property or a script wins over keyframes.
void DropDrivenConstants(const wpscene::WPMaterial& record, ConstantAnimationSources& sources) {
  std::erase_if(sources, [&](const auto& source) {
    return wpscene::SettingIsDriven(MaterialConstantSettingJson(record.constantshadervalues.at(source.first)));
  });
}

GroupSpans GroupTimelines(const ConstantAnimationSources& sources, std::string_view owner) {
  std::vector<std::string> names;
  for (const auto& source : sources) names.push_back(source.first);
  std::ranges::sort(names);

  GroupSpans spans;
  std::unordered_map<std::string, ConstantClockGroup> groups;
  for (const std::string& name : names) {
    const ConstantClockGroup group = GroupOfConstantTimeline(name, sources, groups);
    const auto [entry, isNew] = spans.try_emplace({!group.cannotFollow, group.key});
    GroupSpan& span = entry->second;
    if (isNew) {
      span.group = group;
      span.leader = &sources.at(group.cannotFollow ? name : group.key);
      if (group.cannotFollow)
        ZLOG_ERROR("material constant timelines of '%.*s' cannot follow their parent (%s)",
                   static_cast<int>(owner.size()), owner.data(), group.key.c_str());
    }
    span.length = std::max(span.length, sources.at(name).lastFrame);
    span.members.push_back(name);
  }
  return spans;
}

Playback RegisterClock(SceneRuntimeContext& runtime, const GroupSpan& span, std::string_view owner) {
  ScalarAnimation clock = span.leader->animations[span.leader->firstAnimated];
  if (span.group.cannotFollow || !(clock.length > 0)) clock.length = std::max(clock.length, span.length);
  clock.startPaused |= span.group.cannotFollow;
  return runtime.clocks->RegisterScalarAnimation(owner, std::move(clock));
}

// By constant.
std::unordered_map<std::string, ConstantAnimation> BuildConstantTimelines(SceneRuntimeContext& runtime,
                                                                          const wpscene::WPMaterial& record,
                                                                          std::string_view owner) {
  ConstantAnimationSources sources = CollectMaterialConstantAnimations(record);
  DropDrivenConstants(record, sources);

  std::unordered_map<std::string, ConstantAnimation> timelines;
  for (const auto& [order, span] : GroupTimelines(sources, owner)) {
    const Playback clock = RegisterClock(runtime, span, owner);
    for (const std::string& name : span.members) {
      const MaterialConstantAnimationSource& source = sources.at(name);
      MaterialConstantAnimation animation{clock, source.animations, source.componentCount};
      // The clock repeats for all of the group; curves that did so as well would run ahead of it.
      if (span.group.cannotFollow || span.group.key != name)
        for (ScalarAnimation& curve : animation.curves) curve.mode = ScalarAnimationMode::Single;
      timelines.emplace(name, std::make_shared<const MaterialConstantAnimation>(std::move(animation)));
    }
  }
  return timelines;
}

// What a script of the constant sees as its animation.
Playback RegisterScriptClock(SceneRuntimeContext& runtime, const MaterialConstantAnimationSource& source) {
  ScalarAnimation clock = source.animations[source.firstAnimated];
  if (!(clock.length > 0)) clock.length = source.lastFrame;
  return runtime.clocks->RegisterSettingClock(std::move(clock));
}

}  // namespace

void RegisterDrivenMaterialConstants(ParseContext& ctx, const std::shared_ptr<SceneMaterial>& material,
                                     const wpscene::WPMaterial& record, const WPShaderInfo& info,
                                     std::string_view owner) {
  if (!ctx.scene->runtime || !material) return;
  SceneRuntimeContext& runtime = *ctx.scene->runtime;
  const auto timelines = BuildConstantTimelines(runtime, record, owner);
  const ConstantAnimationSources sources = CollectMaterialConstantAnimations(record);

  for (const ResolvedConstant& constant : ResolveConstantUniforms(record, info)) {
    const nlohmann::json setting = MaterialConstantSettingJson(*constant.value);
    const std::size_t components = constant.value->value.size();
    const bool scripted = setting.contains("script");
    std::unique_ptr<DynamicValue> value;
    ConstantAnimation animation;
    if (wpscene::SettingIsDriven(setting)) {
      const auto source = sources.find(constant.constant);
      const Playback clock =
          scripted && source != sources.end() ? RegisterScriptClock(runtime, source->second) : nullptr;
      value = components == 0 ? ResolveStringSetting(runtime, setting, owner)
                              : ResolveVectorSetting(runtime, setting, components, owner, clock);
    } else if (const auto timeline = timelines.find(constant.constant); timeline != timelines.end()) {
      animation = timeline->second;
      value = scripted ? ResolveVectorSetting(runtime, setting, components, owner, animation->clock)
                       : std::make_unique<DynamicValue>(0.0f);
    } else {
      continue;
    }
    runtime.materials->RegisterMaterialConstant(material, constant.uniform, std::move(value), std::move(animation));
  }
}

}  // namespace zadaradud
