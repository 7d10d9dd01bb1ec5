#pragma once

#include <algorithm>

#include "Scene/Particle/ParticleInfo.h"
#include "Scene/Particle/ParticleMaths.h"

namespace zadaradud {

// How strongly an operator acts on a particle as it ages. Its four points are shares of the life.
class LifeEnvelope {
 public:
  LifeEnvelope(double inStart, double inEnd, double outStart, double outEnd)
      : fadeInStart_(std::min(inStart, inEnd - 0.0001)),
        fadeInEnd_(inEnd),
        fadeOutStart_(outStart),
        fadeOutEnd_(std::max(outEnd, outStart + 0.0001)),
        enabled_((outStart - inEnd > 0.01 || inEnd - fadeInStart_ > 0.01 || fadeOutEnd_ - outStart > 0.01) &&
                 (outStart < 0.99 || inEnd > 0.01)) {}

  double operator()(const Particle& particle) const {
    if (!enabled_) return 1;
    const double t = particle.LifeFraction();
    return particle_maths::Clamp01((t - fadeInStart_) / (fadeInEnd_ - fadeInStart_)) *
           particle_maths::Clamp01((fadeOutEnd_ - t) / (fadeOutEnd_ - fadeOutStart_));
  }

 private:
  double fadeInStart_, fadeInEnd_, fadeOutStart_, fadeOutEnd_;
  bool enabled_;
};

template <class Work>
void ForEachAlive(const ParticleInfo& info, Work work) {
  for (Particle& particle : info.particles)
    if (particle.Alive()) work(particle);
}

}  // namespace zadaradud
