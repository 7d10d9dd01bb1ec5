// Turns a setting of a scene document into a live value: its constant, from then on whatever the user property that it
// is linked to holds, or what its script computes. Called while the scene is parsed; the caller owns the value and
// binds it to its target through the runtime context.
//
//   "alpha": 0.5
//   "alpha": {"value": 0.5, "user": "brightness"}
//   "visible": {"value": false, "user": {"name": "season", "condition": "2"}}
//   "origin": {"value": "0 0 0", "script": "export function update(value) { ... }", "scriptproperties": {...}}
//
// What can't be read means 0, false, an empty text or no link. Nothing fails.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <string_view>

#include "Runtime/DynamicValue.h"
#include "Scripting/IScriptEngine.h"

namespace zadaradud {

class ScalarAnimationPlayback;
class SceneRuntimeContext;

using Vec3SettingSemantic = PropertyScriptValueSemantic;

// The name is the layer's, for the script; so are the index of the animation layer, the key of the effect and the
// playback that the setting belongs to.
std::unique_ptr<DynamicValue> ResolveBoolSetting(SceneRuntimeContext& context, const nlohmann::json& setting,
                                                 std::string_view name, std::int32_t index = -1, std::string key = {});
std::unique_ptr<DynamicValue> ResolveFloatSetting(SceneRuntimeContext& context, const nlohmann::json& setting,
                                                  std::string_view name, std::int32_t index = -1,
                                                  std::shared_ptr<ScalarAnimationPlayback> animation = nullptr);
std::unique_ptr<DynamicValue> ResolveVec3Setting(SceneRuntimeContext& context, const nlohmann::json& setting,
                                                 std::string_view name,
                                                 Vec3SettingSemantic semantic = Vec3SettingSemantic::Plain,
                                                 std::shared_ptr<ScalarAnimationPlayback> animation = nullptr);
// With 2, 3 or 4 components; a float for any other number of them.
std::unique_ptr<DynamicValue> ResolveVectorSetting(SceneRuntimeContext& context, const nlohmann::json& setting,
                                                   std::size_t components, std::string_view name,
                                                   std::shared_ptr<ScalarAnimationPlayback> animation = nullptr);
std::unique_ptr<DynamicValue> ResolveStringSetting(SceneRuntimeContext& context, const nlohmann::json& setting,
                                                   std::string_view name);
// Of the kind that is written.
std::unique_ptr<DynamicValue> ResolveAnySetting(SceneRuntimeContext& context, const nlohmann::json& setting,
                                                std::string_view name);

// For callers that need no live value.
bool InitialBoolSetting(const nlohmann::json& setting);
std::string UserPropertyName(const nlohmann::json& setting);  // empty without a link

}  // namespace zadaradud
