#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "Scene/Particle/Space/ParticleSpace.h"

namespace zadaradud {

class ControlpointSet;
struct ParticleInstance;

// Brings the parent's control points into a child's space. The instances of a child share one set of points, so it also
// remembers, for each instance, those that differ between them; the child's own children read them there.
class ParentControlpointSource {
 public:
  explicit ParentControlpointSource(ControlpointSet& child);

  // The instance is null for a static child.
  void BeforeStep(const ControlpointFrame& frame, const ParticleInstance* instance);
  void AfterStep(const ControlpointFrame& frame, const ParticleInstance& instance);

 private:
  // In the world for particles that live there, else in their own space.
  struct Place {
    Vector3d position;
    float weight = 1;
  };
  struct Row {
    std::optional<std::uint32_t> serial;  // of the run that it belongs to
    std::array<Place, kControlpointCount> places;
  };

  bool Records(std::size_t point) const;
  void Record(Row& row, std::size_t point, const Vector3d& base) const;
  const Place* Recorded(const ParticleInstance& instance, std::size_t point) const;
  Place ParentsPlace(std::size_t point, const Matrix4d& parents, const ParticleInstance* parentInstance) const;
  void Follow(std::size_t point, const ControlpointFrame& frame, const ParticleInstance* instance);

  ControlpointSet& set_;
  bool keepsWeights_ = false;
  bool recordsAfterStep_ = false;
  std::vector<Row> history_;                // by the instance's index
  std::optional<std::uint32_t> lastIndex_;  // whose points the set holds now
};

}  // namespace zadaradud
