#pragma once

#include <cstddef>
#include <functional>
#include <limits>
#include <memory>

#include "Scene/Particle/Space/ParticleSpace.h"
#include "Scene/Particle/Values/OverrideFactor.h"

namespace zadaradud {

class ParentControlpointSource;
class Scene;
struct ParticleInstance;

// Rz * Ry * Rx, in radians.
void TurnControlpoint(ParticleControlpoint& point, const std::array<float, 3>& angles);

// A sub-system's eight control points, and all that moves them: the layer's changes, the owner, the pointer, and the
// parent's points and particles.
class ControlpointSet {
 public:
  static constexpr std::size_t kNoFeed = std::numeric_limits<std::size_t>::max();

  struct Setup {
    ParticleControlpoints points;
    std::size_t count = kControlpointCount;  // those past it are not used by anything
    std::size_t parentPointFeed = kNoFeed;   // from this one on they are the parent's particles
    SharedParticleOverride instanceOverride;
  };

  // The parent, null at the top, outlives it.
  ControlpointSet(Setup setup, const ParticleSpace& space, const ControlpointSet* parent);
  ~ControlpointSet();

  // Each instance has the points somewhere else, so they are placed before each one's step instead of once.
  bool PerInstance() const;

  // Places the points for a step: of one instance, which stood at `shift` before, or of all. `feeder` is the parent's
  // instance whose particles count; either may be null.
  void ApplyControlpointFrame(const Scene& scene, const ControlpointFrame& frame, ParticleInstance* instance,
                              const ParticleInstance* feeder, const Vector3d& shift);
  // An instance's operators may have moved points that are its own.
  void AfterInstanceStep(const ControlpointFrame& frame, const ParticleInstance& instance);
  // Where they are becomes where they were.
  void SaveControlpointFrame(const ParticleInstance* last);
  void LoadPrevious(ControlpointFrame& frame) const;
  // The owner of particles in the world has moved; points that have a place there stay.
  void KeepWorldPositions(const Vector3d& move);

  ParticleControlpoints points;

 private:
  friend ParentControlpointSource;

  bool IsWorldOffset(std::size_t i) const { return i != 0 && points[i].worldSpace && !points[i].linkMouse; }
  bool MovesWithInstance(std::size_t i) const { return !points[i].linkMouse && !IsWorldOffset(i); }
  bool FollowsParent(std::size_t i) const;
  bool IsAnchored(std::size_t i) const;

  void ApplyOverride();
  void UpdateMouseControlpoints(const Scene& scene, const ControlpointFrame& frame);
  void ApplyParentPointFeed(const ControlpointFrame& frame, const ParticleInstance* instance,
                            const ParticleInstance* feeder);
  void Place(std::size_t i, const ControlpointFrame& frame, const ParticleInstance* instance, const Vector3d& shift);

  const ParticleSpace& space_;
  const ControlpointSet* parent_;
  std::size_t count_, parentPointFeed_;
  SharedParticleOverride override_;
  std::unique_ptr<ParentControlpointSource> parentSource_;  // null unless it is bound to its parent
  bool previousSeeded_ = false;
};

}  // namespace zadaradud
