#include <cstdint>
#include <memory>
#include <nlohmann/json.hpp>
#include <string_view>
#include <utility>

#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Layers/LightLayers.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/BindMember.h"
#include "Scene/Parse/Layers/AddLayer.h"
#include "Scene/Parse/Layers/BuildLayers.h"
#include "Scene/Parse/Materials/MaterialTextures.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/WPLightObject.h"
#include "Scene/Scene.h"
#include "Scene/SceneLight.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using wpscene::WPLightObject;

std::unique_ptr<SceneLight> MakeLight(const WPLightObject& object, const EntryPlan& plan) {
  auto light = std::make_unique<SceneLight>();
  light->kind = LightKindOf(object.light);
  light->cookie = object.cookie;
  light->colour = {object.color[0], object.color[1], object.color[2]};
  light->radius = object.radius;
  light->intensity = object.intensity;
  light->exponent = object.exponent;
  light->innerCone = object.innercone;
  light->outerCone = object.outercone;
  light->controlPoint = {object.controlpoint[0], object.controlpoint[1], object.controlpoint[2]};
  light->slot = plan.lightIndex < 4 ? static_cast<std::uint8_t>(plan.lightIndex) : std::uint8_t{0};
  light->density = object.density;
  light->volumetricsExponent = object.volumetricsexponent;
  light->cascadeDistances = {object.cascadedistance0, object.cascadedistance1, object.cascadedistance2};
  light->lightSourceSize = object.lightsourcesize;
  light->flags = (object.castshadow ? SceneLight::kCastShadow : 0u) | (object.usecookie ? SceneLight::kUseCookie : 0u) |
                 (object.castvolumetrics ? SceneLight::kCastVolumetrics : 0u);
  return light;
}

// Has the scene plan its shadows and its volumetric light anew after a switch of the light was turned.
class LightChangeHandler {
 public:
  LightChangeHandler(const std::shared_ptr<Scene>& scene, const SceneLight& light)
      : scene_(scene), light_(&light), wasVolumetric_(FillsFog()) {}

  void operator()() {
    const std::shared_ptr<Scene> scene = scene_.lock();
    if (!scene) return;
    // A light that no longer fills the fog has to be taken out once.
    const bool fillsFog = FillsFog();
    const bool volumetric = std::exchange(wasVolumetric_, fillsFog) || fillsFog;
    if (SceneRuntimeContext* const runtime = scene->runtime.get()) {
      runtime->changes->InvalidateShadowTopology();
      if (volumetric) runtime->changes->InvalidateVolumetricTopology();
    } else {
      if (scene->shadows.enabled) scene->shadows.topologyChanged = true;
      if (volumetric && scene->volumetricsQuality != 0) scene->volumetricsDirty = true;
    }
  }

 private:
  bool FillsFog() const {
    return light_->Has(SceneLight::kCastVolumetrics) &&
           (light_->kind == LightKind::Point || light_->kind == LightKind::Spot);
  }

  std::weak_ptr<Scene> scene_;
  const SceneLight* light_;  // which keeps the handler
  bool wasVolumetric_;
};

// The scene owns both the light and the runtime context, which goes first.
void BindLight(SceneRuntimeContext& runtime, const WPLightObject& object, const std::string& layer, SceneLight& light) {
  runtime.lights->RegisterLightLayer(layer, &light, object.light);
  const auto follow = [&]<class Value>(const json& setting, Value& field, Keyframes keyframes = Keyframes::Ignored) {
    BindMember<Value>(
        runtime, setting, {layer}, [&field](const Value& value) { field = value; }, keyframes);
  };
  follow(object.radiusSetting, light.radius);
  follow(object.exponentSetting, light.exponent);
  follow(object.colorSetting, light.colour);
  follow(object.intensitySetting, light.intensity, Keyframes::Played);
}

}  // namespace

bool LoadLightEntry(ParseContext& ctx, std::size_t index, const json& object, const EntryPlan& plan) {
  WPLightObject record;
  if (!record.FromJson(object)) return false;
  Scene& scene = *ctx.scene;
  const ParsedLayer& layer = AddLayer(ctx, index, object, plan);
  layer.node->drawFlags.sortClass = 1;
  if (scene.runtime) scene.runtime->cursor->SetNodeCursorTarget(plan.name, false, false, false);

  std::unique_ptr<SceneLight> light = MakeLight(record, plan);
  light->node = layer.node;
  if (light->kind == LightKind::Spot) RegisterFileTexture(ctx, light->cookie, TextureHeaderOf(ctx, light->cookie));
  if (ctx.shadowsActive || scene.volumetricsQuality != 0) light->onChange = LightChangeHandler(ctx.scene, *light);
  SceneLight& kept = *scene.lights.emplace_back(std::move(light));
  if (scene.runtime) BindLight(*scene.runtime, record, plan.name, kept);
  return true;
}

}  // namespace zadaradud
