#include "Scene/Parse/Materials/MaterialConstantTimelines.h"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <optional>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud {
namespace {

std::string ParentKey(const nlohmann::json& animation) {
  const nlohmann::json& key = wpscene::Member(wpscene::Member(wpscene::Member(animation, "options"), "parent"), "key");
  return key.is_string() ? key.get<std::string>() : std::string();
}

std::optional<MaterialConstantAnimationSource> ReadSource(const wpscene::WPConstantShaderValue& value) {
  MaterialConstantAnimationSource source;
  if (!value.animation.is_object() || value.value.empty() || value.value.size() > source.animations.size())
    return std::nullopt;

  const nlohmann::json setting = MaterialConstantSettingJson(value);
  source.componentCount = value.value.size();
  for (std::size_t component = 0; component < source.componentCount; ++component) {
    ScalarAnimation& animation = source.animations[component];
    auto curve = ResolveScalarAnimation(setting, component);
    if (!curve) {
      animation.baseValue = value.value[component];
      continue;
    }
    animation = *std::move(curve);
    source.firstAnimated = std::min(source.firstAnimated, component);
    source.lastFrame = std::max(source.lastFrame, animation.keyframes.back().frame);
  }
  if (source.firstAnimated == source.animations.size()) return std::nullopt;
  source.parentKey = ParentKey(value.animation);
  return source;
}

}  // namespace

nlohmann::json MaterialConstantSettingJson(const wpscene::WPConstantShaderValue& value) {
  nlohmann::json setting = nlohmann::json::object();
  if (value.value.size() == 1)
    setting["value"] = value.value.front();
  else if (!value.value.empty())
    setting["value"] = value.value;
  if (!value.user.empty()) {
    if (value.condition)
      setting["user"] = {{"name", value.user}, {"condition", *value.condition}};
    else
      setting["user"] = value.user;
  }
  if (!value.script.empty()) setting["script"] = value.script;
  if (value.scriptproperties.is_object()) setting["scriptproperties"] = value.scriptproperties;
  if (value.animation.is_object()) setting["animation"] = value.animation;
  return setting;
}

ConstantAnimationSources CollectMaterialConstantAnimations(const wpscene::WPMaterial& material) {
  ConstantAnimationSources sources;
  for (const auto& [name, value] : material.constantshadervalues)
    if (auto source = ReadSource(value)) sources.emplace(name, *std::move(source));
  return sources;
}

ConstantClockGroup GroupOfConstantTimeline(const std::string& name, const ConstantAnimationSources& sources,
                                           std::unordered_map<std::string, ConstantClockGroup>& groups) {
  std::vector<const std::string*> followers;
  std::unordered_set<std::string_view> met;
  ConstantClockGroup group{name, false};
  while (true) {
    if (const auto known = groups.find(group.key); known != groups.end()) {
      group = known->second;
      break;
    }
    const auto source = sources.find(group.key);
    group.cannotFollow = source == sources.end() || !met.insert(source->first).second;
    if (group.cannotFollow) break;
    followers.push_back(&source->first);
    if (source->second.parentKey.empty()) break;
    group.key = source->second.parentKey;
  }
  for (const std::string* const follower : followers) groups.emplace(*follower, group);
  return group;
}

}  // namespace zadaradud
