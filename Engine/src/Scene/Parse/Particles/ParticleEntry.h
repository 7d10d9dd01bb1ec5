// What the readers of initializers and operators share.
#pragma once

#include <cstdint>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <string_view>

#include "Scene/Parse/Particles/WPParticleParser.h"
#include "Scene/Particle/ParticleMaths.h"
#include "Scene/Particle/Values/ParticleRemap.h"

namespace zadaradud {

// Empty unless the entry has a text as its "name".
std::string ParticleEntryName(const nlohmann::json& entry);

// One line for each kind and name in the life of the process. Any thread.
void LogInertOnce(std::string_view kind, std::string_view name);

namespace ParticleRemap {

// Its readers are its own: a number fills a whole range, and nothing is logged.
Config Read(const nlohmann::json& entry);

}  // namespace ParticleRemap

// One entry, with the file that it stands in. Each reader takes a key and its default.
struct ParticleEntry {
  template <class T>
  using Between = particle_maths::Between<T>;

  template <class T>
  T ReadKey(std::string_view key, T fallback) const;
  Vector3d ReadVec3(std::string_view key, const Vector3d& fallback) const;

  double Number(std::string_view key, double fallback) const { return ReadKey(key, fallback); }
  std::string Text(std::string_view key, const char* fallback) const { return ReadKey<std::string>(key, fallback); }
  bool Flag(int bit) const { return (ReadKey("flags", 0) >> bit & 1) != 0; }
  std::size_t Controlpoint(std::string_view key = "controlpoint", int fallback = 0) const {
    return ControlpointIndex(ReadKey(key, fallback));
  }
  // The keys are the stem and the two ends: "speed" reads "speedmin" and "speedmax".
  Between<double> Range(const std::string& stem, const Between<double>& fallback, const char* min = "min",
                        const char* max = "max") const {
    return {Number(stem + min, fallback.min), Number(stem + max, fallback.max)};
  }
  Between<Vector3d> VectorRange(const std::string& stem, const Between<Vector3d>& fallback) const {
    return {ReadVec3(stem + "min", fallback.min), ReadVec3(stem + "max", fallback.max)};
  }
  AudioGate Gate() const;

  // Of two defaults, the one for a scene in pixels or the one for a scene in units of the world.
  template <class T>
  T Sized(const T& pixels, const T& units) const {
    return context.orthographicSized ? pixels : units;
  }

  // The layer's changes, as far as the file accepts them.
  OverrideFactor Speed() const;
  OverrideFactor Size() const;
  OverrideFactor Lifetime() const;
  OverrideFactor Rate() const;
  OverrideTint Tint() const;

  const nlohmann::json& json;
  const ParticleParseContext& context;
};

}  // namespace zadaradud
