#include "Scene/Parse/SceneRuntime.h"

#include <memory>
#include <nlohmann/json.hpp>
#include <string>
#include <utility>
#include <vector>

#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/LayerNames.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/SceneScriptStorage.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/IImageParser.h"
#include "Scene/Parse/Layers/PlanEntries.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/WPSceneParser.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Scene.h"
#include "Scripting/Engine/ScriptEngine.h"

namespace zadaradud {

using nlohmann::json;

namespace {

// A script runs also where nothing takes what it computes: on a setting that is read once, or that no script can
// change.
void KeepUnfollowedScripts(SceneRuntimeContext& runtime, const json& settings, const std::string& layer) {
  if (!settings.is_object()) return;
  const LiveValues::OfLayer owner(*runtime.values, layer);
  for (const json& setting : settings) {
    std::string script;
    if (wpscene::ReadText(setting, "script", script) && !runtime.scripts->Waits(layer, script))
      runtime.values->Own(ResolveAnySetting(runtime, setting, layer));
  }
}

}  // namespace

void StartRuntime(Scene& scene, const SceneParseRequest& request) {
  if (!request.propertyValues) return;
  SceneRuntimeBootstrap bootstrap;
  bootstrap.width = scene.canvasSize[0];
  bootstrap.height = scene.canvasSize[1];
  bootstrap.projectProperties = *request.propertyValues;
  if (request.propertyDefaults) bootstrap.defaultProperties = *request.propertyDefaults;
  bootstrap.scriptEngine = std::make_unique<ScriptEngine>();
  bootstrap.scriptStorage = std::make_unique<SceneScriptStorage>();
  bootstrap.scriptStorage->Configure(request.storageDirectory, request.storageScreenId, request.storageReadOnly);
  scene.runtime = std::make_unique<SceneRuntimeContext>(std::move(bootstrap));
  scene.runtime->AttachScene(&scene);
  // The image source belongs to the scene.
  scene.imageSource->SetVariantCondition([&scene](std::string_view property, std::string_view value) {
    return TextureVariantCondition(scene, property, value);
  });
}

bool TextureVariantCondition(const Scene& scene, std::string_view property, std::string_view value) {
  const DynamicValue* const held = scene.runtime ? scene.runtime->properties->FindPropertyValue(property) : nullptr;
  if (!held) return false;
  if (!value.empty()) return DynamicValue::ChoiceMatches(*held, value);
  const std::string text = held->toString();
  return !text.empty() && text != "0" && text != "false";
}

void HandOverLayers(ParseContext& ctx, const ScriptSources& scripts) {
  SceneRuntimeContext* const runtime = ctx.scene->runtime.get();
  if (!runtime) return;
  std::vector<std::string> order;
  for (const ParsedLayer& layer : ctx.layers) order.push_back(layer.name);
  runtime->order->SetLayerOrder(std::move(order));

  if (!MentionedIn(scripts, "getInitialLayerConfig")) return;
  runtime->names->RequestInitialLayerConfig();
  runtime->names->SetInitialLayerConfigProvider([objects = std::make_shared<const json>(*ctx.objects)](int id) {
    for (const json& object : *objects)
      if (object.is_object() && EntryId(object) == id) return object.dump();
    return std::string();
  });
}

void StartSceneScripts(const ParseContext& ctx, const json& general) {
  SceneRuntimeContext* const runtime = ctx.scene->runtime.get();
  if (!runtime) return;
  KeepUnfollowedScripts(*runtime, general, {});
  for (const ParsedLayer& layer : ctx.layers)
    if (layer.bound) KeepUnfollowedScripts(*runtime, (*ctx.objects)[layer.index], layer.name);
  runtime->scripts->StartWaitingScripts();
}

}  // namespace zadaradud
