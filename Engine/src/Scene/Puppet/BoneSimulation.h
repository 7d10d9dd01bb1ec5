#pragma once

#include <cstdint>

#include "Utils/Linalg.h"

namespace zadaradud {

// How a bone swings by itself, or how it behaves in a chain of inverse kinematics. Read from the model's file.
struct BoneSimulation {
  enum Flag : std::uint32_t {
    SpringMode = 0x1,
    FreeMode = 0x2,  // inertia without springs; goes before SpringMode
    Gravity = 0x4,
    AngleLimits = 0x8,
    SpinLimit = 0x10,
    IkGrounded = 0x20,
    IkAims = 0x40,       // the end of a chain turns to face its target
    IkStretches = 0x80,  // a rope may get longer
    IkFreeEnd = 0x100,   // the end of a rope dangles, and the end of a chain is turned like the bone before it
    Turns = 0x1000,
    Moves = 0x2000,
    Ik = 0x4000,
    IkAngleLimits = 0x8000,
    LockedAngleX = 0x100000,  // y and z have the next two bits
    LockedAxisX = 0x800000,   // likewise
  };

  std::uint32_t flags = 0;
  float rotationStiffness = 0;     // degrees per second
  float translationStiffness = 0;  // per second squared
  float rotationDamping = 0;       // per second
  float translationDamping = 0;    // per second; for a rope the share of its speed that a step takes away
  float rotationInertia = 1;
  float translationInertia = 1;
  Vector3f gravityDirection;  // in the world
  float mass = 1000;
  Vector3f tipPoint;  // in the bone's space: its lag turns the bone
  float tipLength = 1;
  float maxTranslation = 0;  // in the layer's units; 0 for no limit
  Vector3f angleMin, angleMax;
  float twistMax = 0;  // degrees
  std::int32_t ikDepth = 2;
  float ikAimDistance = 50;  // over which the end of a chain turns to its target
  float ikAngleMin = 0, ikAngleMax = 0;

  bool Has(std::uint32_t anyOf) const { return (flags & anyOf) != 0; }
  bool Simulated() const { return Has(SpringMode | FreeMode) && Has(Turns | Moves); }
};

}  // namespace zadaradud
