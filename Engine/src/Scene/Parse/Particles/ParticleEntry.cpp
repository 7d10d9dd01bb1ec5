#include "Scene/Parse/Particles/ParticleEntry.h"

#include <mutex>
#include <set>

#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Utils/Json.h"
#include "Utils/Log.h"

namespace zadaradud {

using Override = wpscene::ParticleInstanceoverride;

std::string ParticleEntryName(const nlohmann::json& entry) {
  std::string name;
  wpscene::ReadText(entry, "name", name);
  return name;
}

void LogInertOnce(std::string_view kind, std::string_view name) {
  static std::mutex mutex;
  static std::set<std::pair<std::string, std::string>> reported;
  const std::pair<std::string, std::string> key(kind, name);
  if (const std::lock_guard lock(mutex); !reported.insert(key).second) return;
  ZLOG_INFO("particle %s \"%s\" is not decoded and does nothing", key.first.c_str(), key.second.c_str());
}

template <class T>
T ParticleEntry::ReadKey(std::string_view key, T fallback) const {
  GetJsonValue(json, key, fallback);
  return fallback;
}

template double ParticleEntry::ReadKey(std::string_view, double) const;
template float ParticleEntry::ReadKey(std::string_view, float) const;
template int ParticleEntry::ReadKey(std::string_view, int) const;
template std::string ParticleEntry::ReadKey(std::string_view, std::string) const;
template std::array<float, 2> ParticleEntry::ReadKey(std::string_view, std::array<float, 2>) const;

Vector3d ParticleEntry::ReadVec3(std::string_view key, const Vector3d& fallback) const {
  std::array<float, 3> value = std::to_array(particle_maths::Narrow(fallback).data);
  GetJsonValue(json, key, value);
  return particle_maths::Wide(value);
}

AudioGate ParticleEntry::Gate() const {
  AudioGate gate{.source = context.audioSource};
  gate.mode = ReadKey("audioprocessingmode", 0);
  gate.bounds = ReadKey("audioprocessingbounds", gate.bounds);
  gate.exponent = ReadKey("audioprocessingexponent", gate.exponent);
  gate.bandStart = ReadKey("audioprocessingfrequencystart", gate.bandStart);
  gate.bandEnd = ReadKey("audioprocessingfrequencyend", gate.bandEnd);
  if (gate.Listens() && context.audioDemand) context.audioDemand();
  return gate;
}

OverrideFactor ParticleEntry::Speed() const { return {context.instanceOverride, &Override::speed, context.applySpeed}; }

OverrideFactor ParticleEntry::Size() const { return {context.instanceOverride, &Override::size, context.applySize}; }

OverrideFactor ParticleEntry::Lifetime() const {
  return {context.instanceOverride, &Override::lifetime, context.applyLifetime};
}

OverrideFactor ParticleEntry::Rate() const { return {context.instanceOverride, &Override::rate}; }

OverrideTint ParticleEntry::Tint() const {
  return {context.applyColor ? context.instanceOverride : nullptr, context.colorDefinition};
}

}  // namespace zadaradud
