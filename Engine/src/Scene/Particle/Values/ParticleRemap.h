// Maps one quantity of a particle or its surroundings through two ranges and a wave onto another.
#pragma once

#include <cstddef>
#include <cstdint>

#include "Scene/Particle/ParticleInfo.h"

namespace zadaradud::ParticleRemap {

enum class Operation { Remap, Multiply, Add, Subtract, None };
enum class Component { All, X, Y, Z, Sum, Average, Max, Min, None };
enum class Transform { None, Sine, Square, Saw, Triangle, SimplexNoise, FbmNoise };

enum class Quantity {
  LifetimeFraction,
  MaxLifetime,
  Size,
  Opacity,
  Speed,
  Rotation,
  AngularSpeed,
  DistanceToControlpoint,
  PositionBetweenTwoControlpoints,
  Runtime,
  TimeOfDay,
  ParticleSystemTime,
  LayerTime,
  Color,  // vectors from here on
  Position,
  Velocity,
  Controlpoint,
  DeltaToControlpoint,
  DirectionToControlpoint,
  LayerOrigin,
  None,  // the remap does nothing
};

struct Config {
  Operation operation = Operation::Multiply;
  Quantity input = Quantity::LifetimeFraction, output = Quantity::Size;
  Component inputComponent = Component::All, outputComponent = Component::All;
  Transform transform = Transform::None;
  bool clampInput = true, clampOutput = false;
  Vector3d inputMin, inputSpan{1, 1, 1};  // no component of this span is 0
  Vector3d outputMin, outputSpan{1, 1, 1};
  std::size_t inputControlpoint0 = 0, inputControlpoint1 = 1;
  std::size_t outputControlpoint0 = 0, outputControlpoint1 = 1;
  double inputScale = 1;
  std::int32_t octaves = 3;
};

// `initial` is for a particle that is being born. Only the output Controlpoint changes anything but the particle.
void Apply(const Config& config, Particle& particle, const ParticleSurroundings& frame, bool initial);

}  // namespace zadaradud::ParticleRemap
