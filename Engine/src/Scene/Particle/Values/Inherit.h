// What a child's particle takes over from the particle that started the child.
#pragma once

#include <optional>
#include <string_view>

#include "Scene/Particle/Particle.h"

namespace zadaradud {

enum class InheritQuantity { Color, Opacity, ColorOpacity, Velocity, Size, Rotation, AngularVelocity };
enum class InheritMode { Set, Multiply, Add };

struct Inheritance {
  InheritQuantity quantity;
  InheritMode mode;
};

// From a mode and a quantity in one word: "setcolor", "addvelocity". Looks multiply and motion adds, not the other way.
std::optional<Inheritance> InheritSelector(std::string_view text);

void Inherit(Particle& particle, const Particle& parent, Inheritance what);

}  // namespace zadaradud
