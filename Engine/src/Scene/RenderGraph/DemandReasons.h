#pragma once

#include <cstdint>

namespace zadaradud {

// What the passes of a scene depend on that can change from one frame to the next. The renderer collects these bits
// while it compiles a graph.
namespace shader_input {
inline constexpr std::uint32_t kTime = 0x1;
inline constexpr std::uint32_t kAudioSpectrum = 0x2;
inline constexpr std::uint32_t kPointer = 0x4;
inline constexpr std::uint32_t kPuppet = 0x8;
inline constexpr std::uint32_t kVideo = 0x10;
inline constexpr std::uint32_t kDynamicMesh = 0x20;
inline constexpr std::uint32_t kSpriteSheet = 0x40;
inline constexpr std::uint32_t kRuntimeImage = 0x80;
inline constexpr std::uint32_t kPreviousFrame = 0x100;
inline constexpr std::uint32_t kUnknown = 0x200;  // a pass that cannot be judged, or no renderer
inline constexpr std::uint32_t kGrowingMesh = 0x400;
}  // namespace shader_input

// Why the scene needs frames, in the bits that the scene host collects from all its parts.
std::uint32_t SceneDemandReasonsFromShaderInputs(std::uint32_t inputs);

// Whether frames must keep coming while the pointer moves.
bool SceneShaderInputsUsePointer(std::uint32_t inputs);

}  // namespace zadaradud
