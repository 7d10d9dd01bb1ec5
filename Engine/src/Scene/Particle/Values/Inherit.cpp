#include "Scene/Particle/Values/Inherit.h"

#include <string>

#include "Scene/Particle/ParticleMaths.h"

namespace zadaradud {

using namespace particle_maths;

std::optional<Inheritance> InheritSelector(std::string_view text) {
  using enum InheritQuantity;
  using enum InheritMode;
  constexpr std::pair<const char*, Inheritance> kWords[] = {{"color", {Color, Multiply}},
                                                            {"opacity", {Opacity, Multiply}},
                                                            {"coloropacity", {ColorOpacity, Multiply}},
                                                            {"velocity", {Velocity, Add}},
                                                            {"size", {Size, Multiply}},
                                                            {"rotation", {Rotation, Add}},
                                                            {"angularvelocity", {AngularVelocity, Add}}};
  for (const auto& [word, combined] : kWords) {
    if (text == std::string("set") + word) return Inheritance{combined.quantity, Set};
    if (text == std::string(combined.mode == Add ? "add" : "multiply") + word) return combined;
  }
  return std::nullopt;
}

void Inherit(Particle& particle, const Particle& parent, Inheritance what) {
  using enum InheritQuantity;
  const bool set = what.mode == InheritMode::Set;
  const auto add = [&](Vector3f& own, const Vector3f& parents) { own = set ? parents : parents + own; };
  const InheritQuantity quantity = what.quantity;
  if (quantity == Color || quantity == ColorOpacity)
    particle.color = set ? parent.color : Narrow(Times(Wide(parent.color), Wide(particle.color)));
  if (quantity == Opacity || quantity == ColorOpacity) particle.alpha = parent.alpha * (set ? 1 : particle.alpha);
  if (quantity == Size) particle.size = parent.size * (set ? 1 : 0.5f * particle.size);
  if (quantity == Velocity) add(particle.velocity, parent.velocity);
  if (quantity == Rotation) add(particle.rotation, parent.rotation);
  if (quantity == AngularVelocity) add(particle.angularVelocity, parent.angularVelocity);
}

}  // namespace zadaradud
