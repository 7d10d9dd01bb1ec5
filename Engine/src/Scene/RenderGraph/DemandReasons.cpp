#include "Scene/RenderGraph/DemandReasons.h"

namespace zadaradud {
namespace {

struct Demand {
  std::uint32_t input;
  std::uint32_t reason;
};

// Inputs that are not here change only when somebody changes them, and that asks for a frame by itself.
constexpr Demand kDemands[] = {
    {shader_input::kVideo, 0x8},           {shader_input::kAudioSpectrum, 0x10}, {shader_input::kTime, 0x20},
    {shader_input::kSpriteSheet, 0x40},    {shader_input::kDynamicMesh, 0x80},   {shader_input::kPuppet, 0x100},
    {shader_input::kPreviousFrame, 0x200}, {shader_input::kUnknown, 0x2000},
};

}  // namespace

std::uint32_t SceneDemandReasonsFromShaderInputs(std::uint32_t inputs) {
  std::uint32_t reasons = 0;
  for (const Demand& demand : kDemands) {
    if (inputs & demand.input) reasons |= demand.reason;
  }
  return reasons;
}

bool SceneShaderInputsUsePointer(std::uint32_t inputs) { return (inputs & shader_input::kPointer) != 0; }

}  // namespace zadaradud
