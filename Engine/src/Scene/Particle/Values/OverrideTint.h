// The colour that a layer or its user chose, as a shift of the particles' own colours: they keep their variety.
#pragma once

#include <optional>

#include "Scene/Particle/Values/OverrideFactor.h"
#include "Utils/Linalg.h"

namespace zadaradud {

// Hue counts whole turns; everything runs from 0 to 1.
Vector3d RgbToHsv(const Vector3d& rgb);
Vector3d HsvToRgb(const Vector3d& hsv);

// The colour that stands for all of a particle file's.
struct ParticleColorDefinition {
  Vector3f color{1, 1, 1};
  bool present = false;  // the file says anything about colours
};

std::optional<Vector3d> OverrideColour(const SharedParticleOverride& record);

class OverrideTint {
 public:
  struct TintShift {
    Vector3d color;  // the chosen one
    Vector3d delta;  // of hue, saturation and value
  };

  OverrideTint(SharedParticleOverride record, const ParticleColorDefinition& definition);

  // None while no colour is chosen, or the file's own, or the file has none.
  std::optional<TintShift> Shifted() const;
  static Vector3d Moved(const Vector3d& rgb, const Vector3d& delta);

 private:
  SharedParticleOverride record_;
  Vector3d definitionColor_, definitionHsv_;
};

}  // namespace zadaradud
