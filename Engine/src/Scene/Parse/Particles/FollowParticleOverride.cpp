#include "Scene/Parse/Particles/FollowParticleOverride.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Settings/NodeTransformSettings.h"
#include "Runtime/Settings/NodeVec3Animation.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Particle/ParticleSystem.h"
#include "Scene/Scene.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using Override = wpscene::ParticleInstanceoverride;
using Triple = std::array<float, 3>;

constexpr std::pair<const char*, float Override::*> kNumbers[] = {
    {"alpha", &Override::alpha},          {"size", &Override::size},   {"lifetime", &Override::lifetime},
    {"speed", &Override::speed},          {"count", &Override::count}, {"rate", &Override::rate},
    {"brightness", &Override::brightness}};

bool IsFinite(const Triple& v) {
  return std::ranges::all_of(v, [](float number) { return std::isfinite(number); });
}

bool MayHaveKeyframes(const json& setting) { return setting.is_object() && !setting.contains("script"); }

// Writes into the record, which it keeps alive; the particles may be gone by then.
struct Writer {
  void operator()(float* field, float value) const {
    if (std::isfinite(value) && std::exchange(*field, value) != value) Wake();
  }
  void operator()(Triple* field, bool* given, const Vector3f& value) const {
    const Triple triple = std::to_array(value.data);
    if (!IsFinite(triple)) return;
    if (given) *given = true;
    if (std::exchange(*field, triple) != triple) Wake();
  }
  void Wake() const {
    if (const std::shared_ptr<ParticleSystem> particles = system.lock()) particles->MarkChanged();
  }

  std::shared_ptr<Override> record;
  std::weak_ptr<ParticleSystem> system;
};

struct Binder {
  void Number(const std::string& key, float* field) {
    const json& setting = wpscene::Member(settings, key);
    if (wpscene::SettingIsDriven(setting)) {
      runtime.values->RegisterDynamicValueListener(
          ResolveFloatSetting(runtime, setting, layer),
          [write = write, field](const DynamicValue& value) { write(field, value.getFloat()); }, true);
    } else if (auto curve = MayHaveKeyframes(setting) ? ResolveScalarAnimation(setting, 0) : std::nullopt) {
      const auto playback = runtime.clocks->RegisterScalarAnimation(layer, std::move(*curve));
      keyed.push_back([write = write, field, playback] { write(field, playback->Value()); });
    }
  }

  void Vector(const std::string& key, Triple* field, bool* given = nullptr) {
    const json& setting = wpscene::Member(settings, key);
    if (wpscene::SettingIsDriven(setting)) {
      runtime.values->RegisterDynamicValueListener(
          ResolveVec3Setting(runtime, setting, layer),
          [write = write, field, given](const DynamicValue& value) { write(field, given, value.getVec3()); }, true);
    } else if (auto curves = MayHaveKeyframes(setting) ? ResolveVec3Animation(runtime, layer, setting) : nullptr) {
      keyed.push_back([write = write, field, given, curves] { write(field, given, curves->Value()); });
    }
  }

  SceneRuntimeContext& runtime;
  const json& settings;
  const std::string& layer;
  Writer write;
  std::vector<std::function<void()>> keyed;
};

}  // namespace

std::shared_ptr<Override> MakeLayerOverride(const Override& read, bool hdr) {
  const auto record = std::make_shared<Override>(read);
  record->brightnessSet = hdr;
  for (const auto& [key, field] : kNumbers)
    if (!std::isfinite(read.*field)) *record.*field = 1;
  record->hasColor &= IsFinite(read.color);
  record->hasColorn &= IsFinite(read.colorn);
  for (std::size_t i = 0; i < read.controlpoint.size(); ++i) {
    record->controlpointSet[i] &= IsFinite(read.controlpoint[i]);
    record->controlpointangleSet[i] &= IsFinite(read.controlpointangle[i]);
  }
  return record;
}

std::function<void()> FollowParticleOverride(ParseContext& ctx, const json& object,
                                             const std::shared_ptr<Override>& record, const std::string& layer) {
  const Scene& scene = *ctx.scene;
  if (!scene.runtime || !record->enabled) return {};
  Binder bind{*scene.runtime, wpscene::Member(object, "instanceoverride"), layer, {record, scene.particles}};
  for (const auto& [key, field] : kNumbers) bind.Number(key, &(*record.*field));
  bind.Vector("color", &record->color);
  bind.Vector("colorn", &record->colorn);
  for (std::size_t i = 0; i < record->controlpoint.size(); ++i) {
    const std::string number = std::to_string(i);
    bind.Vector("controlpoint" + number, &record->controlpoint[i], &record->controlpointSet[i]);
    bind.Vector("controlpointangle" + number, &record->controlpointangle[i], &record->controlpointangleSet[i]);
  }
  if (bind.keyed.empty()) return {};
  return [keyed = std::move(bind.keyed)] {
    for (const auto& follow : keyed) follow();
  };
}

}  // namespace zadaradud
