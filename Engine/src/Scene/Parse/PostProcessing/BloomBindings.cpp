#include "Scene/Parse/PostProcessing/BloomBindings.h"

#include <algorithm>
#include <cmath>

#include "Runtime/GeneralSettings.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/PostProcessing/Bloom.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Parse/wpscene/WPSceneGeneral.h"
#include "Scene/Scene.h"

namespace zadaradud {
namespace {

using wpscene::WPSceneGeneral;

struct FloatSetting {
  std::string_view name;
  float BloomBindings::*field;
  float WPSceneGeneral::*value;
  nlohmann::json WPSceneGeneral::*setting;
};

constexpr FloatSetting kFloatSettings[] = {
    {"bloomstrength", &BloomBindings::strength, &WPSceneGeneral::bloomstrength, &WPSceneGeneral::bloomstrengthSetting},
    {"bloomthreshold", &BloomBindings::threshold, &WPSceneGeneral::bloomthreshold,
     &WPSceneGeneral::bloomthresholdSetting},
    {"bloomhdrstrength", &BloomBindings::hdrStrength, &WPSceneGeneral::bloomhdrstrength,
     &WPSceneGeneral::bloomhdrstrengthSetting},
    {"bloomhdrscatter", &BloomBindings::hdrScatter, &WPSceneGeneral::bloomhdrscatter,
     &WPSceneGeneral::bloomhdrscatterSetting},
    {"bloomhdrthreshold", &BloomBindings::hdrThreshold, &WPSceneGeneral::bloomhdrthreshold,
     &WPSceneGeneral::bloomhdrthresholdSetting},
    {"bloomhdrfeather", &BloomBindings::hdrFeather, &WPSceneGeneral::bloomhdrfeather,
     &WPSceneGeneral::bloomhdrfeatherSetting},
};
constexpr std::string_view kTint = "bloomtint";

// The live value drives the setting from now on, for scripts that read it and for the bloom.
void FollowSetting(SceneRuntimeContext& runtime, const std::shared_ptr<BloomBindings>& bindings, std::string_view name,
                   std::unique_ptr<DynamicValue> value) {
  runtime.general->AliasSceneGeneralDriver(name, value.get());
  runtime.values->RegisterDynamicValueListener(
      std::move(value), [bindings, name](const DynamicValue& v) { bindings->Set(name, v.getVec3()); }, true);
}

}  // namespace

ShaderValue BloomBlendParams(float threshold, float feather) {
  const float knee = std::max(threshold * feather, 0.0f);
  return {threshold, threshold - knee, 2 * knee, 0.25f / (knee + 0.00001f)};
}

float NormalisedHdrStrength(float strength, float scatter, std::int32_t levels) {
  return strength / (std::pow(scatter, static_cast<float>(std::max(levels - 2, 0))) + 1);
}

BloomBindings::BloomBindings(const WPSceneGeneral& general) { CopyFrom(general); }

void BloomBindings::CopyTo(WPSceneGeneral& general) const {
  for (const FloatSetting& each : kFloatSettings) general.*each.value = this->*each.field;
  general.bloomtint = tint;
}

void BloomBindings::CopyFrom(const WPSceneGeneral& general) {
  for (const FloatSetting& each : kFloatSettings) this->*each.field = general.*each.value;
  tint = general.bloomtint;
}

void BloomBindings::Set(std::string_view setting, const ShaderValue& value) {
  if (setting == kTint && value.size() >= 3) {
    tint = {value[0], value[1], value[2]};
    return Write("g_BloomTint", ShaderValue(tint));
  }
  const auto known = std::ranges::find(kFloatSettings, setting, &FloatSetting::name);
  if (known == std::end(kFloatSettings) || value.empty()) return;
  this->*known->field = value[0];
  if (setting == "bloomstrength") {
    if (!hdr) Write("g_BloomStrength", strength);
  } else if (setting == "bloomhdrstrength" || setting == "bloomhdrscatter") {
    Scatter();
  } else if (hdr != (setting == "bloomthreshold")) {
    Blend();
  }
}

void BloomBindings::Write(const std::string& uniform, const ShaderValue& value) const {
  if (const auto first = material.lock()) first->constants[uniform] = value;
}

void BloomBindings::Blend() const {
  if (hdr)
    Write("g_BloomBlendParams", BloomBlendParams(hdrThreshold, hdrFeather));
  else
    Write("g_BloomThreshold", threshold);
}

void BloomBindings::Scatter() const {
  if (!hdr) return;
  for (const auto& weak : scatterMaterials)
    if (const auto upsample = weak.lock()) upsample->constants["g_BloomScatter"] = hdrScatter;
  Write("g_BloomStrength", NormalisedHdrStrength(hdrStrength, hdrScatter, levels));
}

std::shared_ptr<BloomBindings> BindBloomSettings(ParseContext& ctx, const WPSceneGeneral& general) {
  SceneRuntimeContext* const runtime = ctx.scene->runtime.get();
  if (!runtime) return nullptr;
  const auto bindings = std::make_shared<BloomBindings>(general);
  for (const FloatSetting& each : kFloatSettings)
    if (const nlohmann::json& setting = general.*each.setting; wpscene::SettingIsDriven(setting))
      FollowSetting(*runtime, bindings, each.name, ResolveFloatSetting(*runtime, setting, {}));
  if (wpscene::SettingIsDriven(general.bloomtintSetting))
    FollowSetting(*runtime, bindings, kTint, ResolveVec3Setting(*runtime, general.bloomtintSetting, {}));
  runtime->general->SetSceneGeneralBloomWriter(
      [bindings](std::string_view setting, const ShaderValue& value) { bindings->Set(setting, value); });
  return bindings;
}

}  // namespace zadaradud
