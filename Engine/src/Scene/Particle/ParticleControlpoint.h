#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "Utils/Linalg.h"

namespace zadaradud {

// A point that emitters, initializers and operators refer to by its number.
struct ParticleControlpoint {
  // What moves it.
  bool linkMouse = false;
  bool worldSpace = false;    // `offset` is a place in the world; never so for point 0
  bool followParent = false;  // it is the parent sub-system's point `parentIndex`
  bool flag3 = false;         // and takes that point's numbers as they are, whatever space they were meant for
  bool locked = false;        // only remaps move it
  std::uint32_t parentIndex = 0;
  Vector3d offset;

  // Where it is, in the space of the simulation.
  Vector3d position;
  Vector3d previousPosition;  // a step ago
  float weight = 1;           // a fourth coordinate, written by remaps
  Matrix3d rotation = Matrix3d::Identity();
  Matrix3d frameRotation = Matrix3d::Identity();  // the owner's, for particles that live in the world
  bool hasRotation = false;
  bool hasFrameRotation = false;

  bool fedByParent = false;    // the parent placed it in this step
  bool worldAdjusted = false;  // its place in the world was made relative to the owner
  bool inheritFlag = false;    // a remap writes it, or the point that it follows

  Vector3d Turned(const Vector3d& v) const { return hasRotation ? rotation * v : v; }
  void ClearFrameRotation() {
    frameRotation = Matrix3d::Identity();
    hasFrameRotation = false;
  }
};

inline constexpr std::size_t kControlpointCount = 8;
using ParticleControlpoints = std::array<ParticleControlpoint, kControlpointCount>;

// A number that names no point stands for the last one.
inline std::size_t ControlpointIndex(std::int32_t number) { return number >= 0 && number < 7 ? number : 7; }

}  // namespace zadaradud
