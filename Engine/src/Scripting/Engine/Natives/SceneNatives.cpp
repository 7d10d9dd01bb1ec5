#include "Runtime/Camera/CameraBindings.h"
#include "Runtime/Camera/RuntimeCamera.h"
#include "Runtime/GeneralSettings.h"
#include "Runtime/Layers/LayerNames.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/Texts/TextLayers.h"
#include "Runtime/Texts/TextStyles.h"
#include "Scripting/Engine/Natives/MakeLayer.h"
#include "Scripting/Engine/Natives/NativeCall.h"

namespace zadaradud {
namespace {

JSValue LayerNameAt(NativeCall& c) {
  const std::int32_t position = c.Index(0);
  return c.Answer(position >= 0 ? c.scene.order->LayerNameAt(position) : std::string());
}

JSValue SortLayer(NativeCall& c) {
  return c.Answer(c.scene.order->SortLayer(c.Text(0), std::min(Truncated(c.Number(1)), 1'000'000'000)));
}

JSValue LayerById(NativeCall& c) {
  const double id = c.Number(0);
  return c.Answer(id >= -2147483648.0 && id <= 2147483647 ? c.scene.names->LayerNameForId(Truncated(id))
                                                          : std::string());
}

JSValue RequestConfig(NativeCall& c) {
  c.scene.names->RequestInitialLayerConfig();
  return Nothing();
}

// The files that a description names turn up in the log as well. It has no texts with lines of their own.
bool NamesArePrintable(std::string_view json) {
  for (std::size_t at = json.find('\\'); at < json.size(); at = json.find('\\', at + 2))
    if (at + 1 < json.size() && json[at + 1] != '"' && json[at + 1] != '\\') return false;
  return IsPrintable(json);
}

JSValue CreateFromTemplate(NativeCall& c) {
  const std::string_view path = c.Text(0), creator = c.Text(1), workshopId = c.Text(2);
  const std::string_view description = c.Text(3, kLongestScriptText);
  if (!IsPrintable(path) || !IsPrintable(workshopId) || !NamesArePrintable(description)) return c.Answer("");
  return MakeLayer(
      c, [&] { return c.scene.runtimeLayers->CreateLayerFromTemplate(path, creator, workshopId, description); });
}

JSValue TemplateCanBeCopied(NativeCall& c) {
  const std::string_view path = c.Text(0), creator = c.Text(1), workshopId = c.Text(2);
  if (!c.HasScene() || !IsPrintable(path) || !IsPrintable(workshopId)) return c.Answer(false);
  return c.Answer(
      WhileLoading(c, [&] { return c.scene.runtimeLayers->TemplateCanBeCopied(path, creator, workshopId); }));
}

JSValue CreateText(NativeCall& c) {
  const std::string_view configuration = c.Text(0, kLongestScriptText), creator = c.Text(1);
  if (configuration.size() > c.context.made.RoomForText("")) return c.Answer("");
  return MakeLayer(c, [&] {
    std::string key = c.scene.textStyles->CreateTextLayer(configuration, creator);
    if (!key.empty()) c.context.made.ReplaceText(key, c.scene.texts->NodeText(key).size());
    return key;
  });
}

JSValue DestroyLayer(NativeCall& c) {
  std::vector<std::string> removed;
  std::vector<JSValue> answer{c.Answer(c.scene.runtimeLayers->DestroyLayer(c.Text(0), &removed))};
  for (const std::string& key : removed) {
    c.context.made.RemoveLayer(key);
    answer.push_back(c.Answer(key));
  }
  c.context.nativesUntilTheClock = 0;
  return c.Answer(answer);
}

JSValue CameraTransforms(NativeCall& c) {
  return c.HasScene() ? c.ArrayOf(c.scene.runtimeCamera->staticCameraTransforms()) : Nothing();
}

JSValue SetCameraTransforms(NativeCall& c) {
  StaticCameraTransforms transforms;
  if (c.count() <= transforms.size()) return c.Answer(false);
  const auto parts = static_cast<std::uint32_t>(std::max(Truncated(c.Number(0)), 0)) & 0xF;
  for (std::size_t i = 0; i < transforms.size(); ++i) transforms[i] = c.Number(1 + i);
  return c.Answer(c.scene.runtimeCamera->SetStaticCameraTransforms(transforms, parts));
}

JSValue SceneGeneral(NativeCall& c) {
  const std::optional<ShaderValue> value = c.HasScene() ? c.scene.general->SceneGeneralValue(c.Text(0)) : std::nullopt;
  return value ? c.ArrayOf(std::span(value->data(), value->size())) : Nothing();
}

JSValue SetSceneGeneral(NativeCall& c) {
  if (!c.HasScene() || c.count() < 2 || c.count() > 4) return c.Answer(false);
  const Vector3f values = c.Triple(1);
  return c.Answer(c.scene.general->SetSceneGeneralValue(c.Text(0), {values.data, c.count() - 1}));
}

constexpr Native kNatives[] = {
    {"resolve", [](NativeCall& c) { return c.Answer(c.scene.names->ResolveScriptLayerName(c.Text(0))); }},
    {"hasNode", [](NativeCall& c) { return c.Answer(c.count() > 0 && c.scene.nodes->HasNodeNamed(c.Text(0))); }},
    {"layerCount", [](NativeCall& c) { return c.Answer(c.scene.order->LayerCount()); }},
    {"layerNameAt", LayerNameAt},
    {"layerIndex", [](NativeCall& c) { return c.Answer(c.scene.order->LayerIndex(c.Text(0))); }},
    {"sortLayer", SortLayer},
    {"layerById", LayerById},
    {"authoredName", [](NativeCall& c) { return c.Answer(c.scene.names->LayerAuthoredName(c.Text(0))); }},
    {"renameLayer",
     [](NativeCall& c) { return c.Answer(c.scene.names->RenameLayer(c.Text(0), std::string(c.Text(1)))); }},
    {"requestConfig", RequestConfig},
    {"initialConfig", [](NativeCall& c) { return c.Answer(c.scene.names->InitialLayerConfigJson(c.Text(0))); }},
    {"createFromTemplate", CreateFromTemplate},
    {"templateCanBeCopied", TemplateCanBeCopied},
    {"createText", CreateText},
    {"destroyLayer", DestroyLayer},
    {"isCamera", [](NativeCall& c) { return c.Answer(c.scene.cameras->IsCameraLayer(c.Key())); }},
    {"cameraTransforms", CameraTransforms},
    {"setCameraTransforms", SetCameraTransforms},
    {"sceneGeneral", SceneGeneral},
    {"setSceneGeneral", SetSceneGeneral},
};

}  // namespace

std::span<const Native> SceneNatives() { return kNatives; }

}  // namespace zadaradud
