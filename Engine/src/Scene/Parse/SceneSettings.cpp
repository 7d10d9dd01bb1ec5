#include "Scene/Parse/SceneSettings.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <nlohmann/json.hpp>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "Runtime/Bindings/SceneUniforms.h"
#include "Runtime/Camera/CameraBindings.h"
#include "Runtime/GeneralSettings.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Parse/wpscene/WPSceneGeneral.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using wpscene::SettingIsDriven;
using wpscene::WPSceneGeneral;
using Color = std::array<float, 3>;

Vector3f ToVector(const Color& color) { return {color[0], color[1], color[2]}; }

// The settings of one kind of fog: whether there is any, its start and end, and the density at each.
struct FogRange {
  const char* uniform;
  const char* name;
  const json& setting;
  bool on;
  struct Part {
    const char* name;
    const json& setting;
    float& value;
  };
  std::array<Part, 4> parts;
};

// Makes uniforms of settings that change while the scene runs, and brings `general` to what they hold now.
class LiveSceneUniforms {
 public:
  LiveSceneUniforms(SceneRuntimeContext& runtime, WPSceneGeneral& general) : runtime_(runtime), general_(general) {}

  void Bind() {
    WPSceneGeneral& g = general_;
    BindColor("g_LightAmbientColor", "ambientcolor", g.ambientcolorSetting, g.ambientcolor);
    BindColor("g_LightSkylightColor", "skylightcolor", g.skylightcolorSetting, g.skylightcolor);
    BindColor("g_FogHeightColor", "fogheightcolor", g.fogheightcolorSetting, g.fogheightcolor);
    BindColor("g_FogDistanceColor", "fogdistancecolor", g.fogdistancecolorSetting, g.fogdistancecolor);
    BindFog({"g_FogHeightParams",
             "fogheight",
             g.fogheightSetting,
             g.fogheight,
             {{{"fogheightstart", g.fogheightstartSetting, g.fogheightstart},
               {"fogheightend", g.fogheightendSetting, g.fogheightend},
               {"fogheightstartdensity", g.fogheightstartdensitySetting, g.fogheightstartdensity},
               {"fogheightenddensity", g.fogheightenddensitySetting, g.fogheightenddensity}}}});
    BindFog({"g_FogDistanceParams",
             "fogdistance",
             g.fogdistanceSetting,
             g.fogdistance,
             {{{"fogdistancestart", g.fogdistancestartSetting, g.fogdistancestart},
               {"fogdistanceend", g.fogdistanceendSetting, g.fogdistanceend},
               {"fogdistancestartdensity", g.fogdistancestartdensitySetting, g.fogdistancestartdensity},
               {"fogdistanceenddensity", g.fogdistanceenddensitySetting, g.fogdistanceenddensity}}}});
  }

 private:
  void BindColor(const char* uniform, const char* name, const json& setting, Color& color) {
    if (!SettingIsDriven(setting)) return;
    std::unique_ptr<DynamicValue> value = ResolveVec3Setting(runtime_, setting, "");
    runtime_.general->AliasSceneGeneralDriver(name, value.get());
    const Vector3f now = value->getVec3();
    color = {now.x(), now.y(), now.z()};
    std::vector<std::unique_ptr<DynamicValue>> values;
    values.push_back(std::move(value));
    runtime_.uniforms->RegisterSceneUniform(uniform, std::move(values), [](std::span<const DynamicValue* const> v) {
      return ShaderValue(v[0]->getVec3());
    });
  }

  void BindFog(const FogRange& fog) {
    if (!SettingIsDriven(fog.setting) &&
        std::ranges::none_of(fog.parts, [](const auto& part) { return SettingIsDriven(part.setting); }))
      return;
    std::vector<std::unique_ptr<DynamicValue>> values;
    for (const FogRange::Part& part : fog.parts) {
      values.push_back(SettingIsDriven(part.setting) ? ResolveFloatSetting(runtime_, part.setting, "")
                                                     : std::make_unique<DynamicValue>(part.value));
      part.value = values.back()->getFloat();
      runtime_.general->AliasSceneGeneralDriver(part.name, values.back().get());
    }
    values.push_back(SettingIsDriven(fog.setting) ? ResolveBoolSetting(runtime_, fog.setting, "")
                                                  : std::make_unique<DynamicValue>(fog.on));
    runtime_.general->AliasSceneGeneralDriver(fog.name, values.back().get());
    if (!fog.setting.contains("script")) runtime_.properties->NoteLoadOnlyProperty(UserPropertyName(fog.setting));
    runtime_.uniforms->RegisterSceneUniform(fog.uniform, std::move(values), [](std::span<const DynamicValue* const> v) {
      return FogParams(v[0]->getFloat(), v[1]->getFloat(), v[2]->getFloat(), v[3]->getFloat(), v[4]->getBool());
    });
  }

  SceneRuntimeContext& runtime_;
  WPSceneGeneral& general_;
};

void SetGlobalUniforms(ShaderValueMap& uniforms, const WPSceneGeneral& g) {
  uniforms["g_LightAmbientColor"] = ToVector(g.ambientcolor);
  uniforms["g_LightSkylightColor"] = ToVector(g.skylightcolor);
  uniforms["g_FogDistanceColor"] = ToVector(g.fogdistancecolor);
  uniforms["g_FogDistanceParams"] =
      FogParams(g.fogdistancestart, g.fogdistanceend, g.fogdistancestartdensity, g.fogdistanceenddensity);
  uniforms["g_FogHeightColor"] = ToVector(g.fogheightcolor);
  uniforms["g_FogHeightParams"] =
      FogParams(g.fogheightstart, g.fogheightend, g.fogheightstartdensity, g.fogheightenddensity);
}

void BindCameraShake(SceneRuntimeContext& runtime, const WPSceneGeneral& g) {
  if (!g.camerashake && !SettingIsDriven(g.camerashakeSetting)) return;
  const auto written = [](const json& setting, auto value) { return setting.is_null() ? json(value) : setting; };
  runtime.cameras->RegisterCameraShake(
      ResolveBoolSetting(runtime, written(g.camerashakeSetting, g.camerashake), ""),
      ResolveFloatSetting(runtime, written(g.camerashakeamplitudeSetting, g.camerashakeamplitude), ""),
      ResolveFloatSetting(runtime, written(g.camerashakespeedSetting, g.camerashakespeed), ""),
      ResolveFloatSetting(runtime, written(g.camerashakeroughnessSetting, g.camerashakeroughness), ""));
}

void ApplyCameraParallax(ParseContext& ctx, WPSceneGeneral& g) {
  SceneRuntimeContext* const runtime = ctx.scene->runtime.get();
  WPShaderValueUpdater& updater = *ctx.shaderValueUpdater;
  if (runtime) {
    for (const json* const setting :
         {&g.cameraparallaxSetting, &g.cameraparallaxamountSetting, &g.cameraparallaxmouseinfluenceSetting})
      runtime->properties->NoteLoadOnlyProperty(UserPropertyName(*setting));
    if (SettingIsDriven(g.cameraparallaxdelaySetting)) {
      std::unique_ptr<DynamicValue> delay = ResolveFloatSetting(*runtime, g.cameraparallaxdelaySetting, "");
      g.cameraparallaxdelay = delay->getFloat();
      runtime->general->AliasSceneGeneralDriver("cameraparallaxdelay", delay.get());
      runtime->values->RegisterDynamicValueListener(
          std::move(delay), [&updater](const DynamicValue& value) { updater.cameraParallaxDelay = value.getFloat(); },
          true);
    }
  }
  updater.cameraParallax = g.cameraparallax;
  updater.cameraParallaxAmount = g.cameraparallaxamount;
  updater.cameraParallaxDelay = g.cameraparallaxdelay;
  updater.cameraParallaxMouseInfluence = g.cameraparallaxmouseinfluence;
  updater.orthographicParallax = ctx.orthographic;
  if (!runtime) return;

  const std::array<std::pair<const char*, float>, 4> seeds{
      {{"cameraparallax", g.cameraparallax ? 1.0f : 0.0f},
       {"cameraparallaxamount", g.cameraparallaxamount},
       {"cameraparallaxdelay", g.cameraparallaxdelay},
       {"cameraparallaxmouseinfluence", g.cameraparallaxmouseinfluence}}};
  for (const auto& [name, value] : seeds) runtime->general->SeedSceneGeneralValue(name, {&value, 1});
}

}  // namespace

void ApplySceneSettings(ParseContext& ctx, const WPSceneGeneral& general) {
  Scene& scene = *ctx.scene;
  SceneRuntimeContext* const runtime = scene.runtime.get();
  WPSceneGeneral now = general;
  if (runtime) {
    runtime->general->CopySceneGeneralSettings(now);
    LiveSceneUniforms(*runtime, now).Bind();
  }

  scene.clearEnabled = now.clearenabled;
  scene.clearColor = ToVector(now.clearcolor);
  if (runtime && now.clearcolorDriven)
    runtime->cameras->RegisterSceneClearColor(ResolveVec3Setting(*runtime, now.clearcolorSetting, ""));

  scene.lightConfig = ParseSceneLightConfig(now.lightconfig, scene.shadowQuality != 0);
  // Shaders know of fog or don't: where a script may bring some, they do.
  scene.fogDistanceEnabled = now.fogdistance || now.fogdistanceSetting.contains("script");
  scene.fogHeightEnabled = now.fogheight || now.fogheightSetting.contains("script");
  scene.transparentSorting = now.transparentsorting && !ctx.orthographic;
  if (runtime) runtime->order->customSortActive = now.customsortorder && !now.transparentsorting;
  SetGlobalUniforms(ctx.globalShaderValues, now);

  if (runtime) BindCameraShake(*runtime, now);
  ApplyCameraParallax(ctx, now);
}

SceneLightConfig ParseSceneLightConfig(const json& config, bool shadows) {
  SceneLightConfig lights;
  if (!config.is_object()) return lights;
  const auto number = [&config](const char* key) {
    const json& member = wpscene::Member(config, key);
    return member.is_number() ? member.get<double>() : 0.0;
  };
  const auto count = [&number](const char* key) {
    const double value = number(key);
    return value > 0 ? static_cast<std::uint32_t>(std::min(value, 15.0)) : 0u;
  };
  const auto mode = [&number](const char* key) {
    constexpr double kMost = 1e9;
    const double value = number(key);
    return std::abs(value) <= kMost ? static_cast<std::uint32_t>(static_cast<std::int64_t>(value) & 3) : 0u;
  };

  lights.point = count("point");
  lights.spot = count("spot");
  lights.tube = count("tube");
  lights.directional = count("directional");
  lights.spotCookie = mode("spotcookie");
  if (shadows) {
    lights.pointShadow = mode("pointshadow");
    lights.spotShadow = mode("spotshadow");
    lights.directionalShadow = mode("directionalshadow");
    lights.spotShadowCookie = mode("spotshadowcookie");
  } else {
    lights.spotCookie |= mode("spotshadowcookie");
  }
  return lights;
}

void FollowSchemeBorderColor(Scene& scene) {
  if (!scene.runtime || !scene.runtime->properties->FindPropertyValue("schemecolor")) return;
  scene.runtime->values->RegisterDynamicValueListener(
      ResolveVec3Setting(*scene.runtime, {{"user", "schemecolor"}, {"value", "0 0 0"}}, ""),
      [&scene](const DynamicValue& value) { scene.borderColor = value.getVec3(); }, true);
}

void AddLiveSceneUniformMaterials(Scene& scene, const SceneNode& start) {
  if (scene.runtime) scene.runtime->uniforms->AddSceneUniformMaterials(start);
}

void AddLiveSceneUniformMaterials(Scene& scene) { AddLiveSceneUniformMaterials(scene, *scene.sceneGraph); }

}  // namespace zadaradud
