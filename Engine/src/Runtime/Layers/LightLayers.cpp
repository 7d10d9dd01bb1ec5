#include "Runtime/Layers/LightLayers.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Runtime/Layers/IsInside.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Scene.h"

namespace zadaradud {

namespace {

// Where a member of a light is kept: one number, three, or a flag. Nothing is set for an unknown name.
struct Member {
  float* number = nullptr;
  Vector3f* vector = nullptr;
  SceneLight::Flag flag{};
};

Member FindMember(SceneLight& light, std::string_view name) {
  if (name == "color") return {.vector = &light.colour};
  if (name == "controlpoint") return {.vector = &light.controlPoint};
  if (name == "radius") return {&light.radius};
  if (name == "intensity") return {&light.intensity};
  if (name == "exponent") return {&light.exponent};
  if (name == "innercone") return {&light.innerCone};
  if (name == "outercone") return {&light.outerCone};
  if (name == "density") return {&light.density};
  if (name == "volumetricsexponent") return {&light.volumetricsExponent};
  if (name == "cascadedistance0") return {&light.cascadeDistances[0]};
  if (name == "cascadedistance1") return {&light.cascadeDistances[1]};
  if (name == "cascadedistance2") return {&light.cascadeDistances[2]};
  if (name == "lightsourcesize") return {&light.lightSourceSize};
  if (name == "castshadow") return {.flag = SceneLight::kCastShadow};
  if (name == "usecookie") return {.flag = SceneLight::kUseCookie};
  if (name == "castvolumetrics") return {.flag = SceneLight::kCastVolumetrics};
  return {};
}

void TellChange(const SceneLight& light) {
  if (light.onChange) light.onChange();
}

}  // namespace

LightLayers::LightLayers(SceneRuntimeContext& context) : context_(context) {}
LightLayers::~LightLayers() = default;

void LightLayers::RegisterLightLayer(std::string name, SceneLight* light, std::string kindWord) {
  if (light && !name.empty()) lightLayers_[std::move(name)] = {light, std::move(kindWord)};
}

std::optional<std::vector<double>> LightLayers::NodeLightMember(std::string_view name, std::string_view member) const {
  const LightLayerBinding* const binding = Find(lightLayers_, name);
  if (!binding) return std::nullopt;
  SceneLight& light = *binding->light;
  const Member found = FindMember(light, member);
  if (found.vector) return std::vector<double>(std::begin(found.vector->data), std::end(found.vector->data));
  if (found.number) return std::vector<double>{*found.number};
  if (found.flag) return std::vector<double>{light.Has(found.flag) ? 1.0 : 0.0};
  return std::nullopt;
}

bool LightLayers::SetNodeLightMember(std::string_view name, std::string_view member, std::span<const double> values) {
  const LightLayerBinding* const binding = Find(lightLayers_, name);
  if (!binding || values.empty()) return false;
  // What the light can't hold is ignored: a script may write 1e39, which is no float.
  if (!std::ranges::all_of(values, [](double v) { return std::isfinite(static_cast<float>(v)); })) return true;

  SceneLight& light = *binding->light;
  const Member found = FindMember(light, member);
  const float first = static_cast<float>(values[0]);
  if (found.vector) {
    *found.vector = {first, values.size() > 1 ? static_cast<float>(values[1]) : first,
                     values.size() > 2 ? static_cast<float>(values[2]) : first};
  } else if (found.number) {
    *found.number = first;
  } else if (found.flag) {
    const std::uint32_t flags = values[0] != 0 ? light.flags | found.flag : light.flags & ~std::uint32_t{found.flag};
    if (std::exchange(light.flags, flags) != flags) TellChange(light);
  } else {
    return false;
  }
  return true;
}

std::optional<std::string> LightLayers::NodeLightKind(std::string_view name) const {
  const LightLayerBinding* const binding = Find(lightLayers_, name);
  return binding ? std::optional(binding->kindWord) : std::nullopt;
}

bool LightLayers::SetNodeLightKind(std::string_view name, std::string kindWord) {
  LightLayerBinding* const binding = Find(lightLayers_, name);
  if (!binding) return false;
  const LightKind kind = LightKindOf(kindWord);
  binding->kindWord = std::move(kindWord);
  if (std::exchange(binding->light->kind, kind) != kind) TellChange(*binding->light);
  return true;
}

void LightLayers::ForgetLights(const SceneNode& layer) {
  if (!context_.scene) return;
  std::vector<std::unique_ptr<SceneLight>>& lights = context_.scene->lights;
  const auto gone = std::stable_partition(lights.begin(), lights.end(), [&](const std::unique_ptr<SceneLight>& light) {
    return !IsInside(light->node.get(), &layer);
  });
  if (gone == lights.end()) return;
  // The renderer and scripts may still know them, so they live as long as the scene.
  std::move(gone, lights.end(), std::back_inserter(goneLights_));
  lights.erase(gone, lights.end());
  context_.changes->InvalidateShadowTopology();
  context_.changes->InvalidateVolumetricTopology();
}

void LightLayers::ForgetLayer(std::string_view layer) { Erase(lightLayers_, layer); }

}  // namespace zadaradud
