#include "Scene/Parse/Particles/FollowParticleOverride.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>

#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/BindMember.h"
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

void FollowParticleOverride(ParseContext& ctx, const json& object, const std::shared_ptr<Override>& record,
                            const std::string& layer) {
  const Scene& scene = *ctx.scene;
  if (!scene.runtime || !record->enabled) return;
  const json& settings = wpscene::Member(object, "instanceoverride");
  const Writer write{record, scene.particles};
  const auto follow = [&]<class Value>(const std::string& key, std::function<void(Value)> take) {
    BindMember(*scene.runtime, wpscene::Member(settings, key), {layer}, std::move(take), Keyframes::Played);
  };
  const auto vector = [&](const std::string& key, Triple* field, bool* given = nullptr) {
    follow(key, std::function([write, field, given](Vector3f value) { write(field, given, value); }));
  };
  for (const auto& [key, field] : kNumbers)
    follow(key, std::function([write, target = &(*record.*field)](float value) { write(target, value); }));
  vector("color", &record->color);
  vector("colorn", &record->colorn);
  for (std::size_t i = 0; i < record->controlpoint.size(); ++i) {
    const std::string number = std::to_string(i);
    vector("controlpoint" + number, &record->controlpoint[i], &record->controlpointSet[i]);
    vector("controlpointangle" + number, &record->controlpointangle[i], &record->controlpointangleSet[i]);
  }
}

}  // namespace zadaradud
