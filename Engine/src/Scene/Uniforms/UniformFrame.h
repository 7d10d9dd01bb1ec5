// What the built-in uniforms of all draws share in a frame.
#pragma once

#include <array>
#include <cstdint>

#include "Scene/Uniforms/CameraView.h"
#include "Scene/Uniforms/LightPacking.h"
#include "Scene/Uniforms/PuppetFollowers.h"
#include "Scene/Uniforms/UniformDraw.h"

namespace zadaradud {

struct UniformFrame {
  explicit UniformFrame(const Scene& scene) : puppets(scene) {}

  // These change at the start of a frame, or when the output does.
  double dayFraction = 0;  // the local time of day
  // In the scene's picture, from the upper left.
  Vector2f pointer{0.5f, 0.5f}, lastPointer{0.5f, 0.5f};
  Vector2f smoothedPointer{0.5f, 0.5f};  // what parallax follows
  std::uint32_t buttons = 0, lastButtons = 0;
  std::array<std::int32_t, 2> screenSize{1920, 1080};  // of the whole picture
  Vector2f texelSize{1.0f / 1920, 1.0f / 1080};        // as a share of the part that is drawn

  // Worked out when the first draw needs it.
  LightPacking lights;
  CameraView view;

  PuppetFollowers puppets;
  ShaderValue buffer;
};

Vector4f PointerState(const UniformFrame& frame);

}  // namespace zadaradud
