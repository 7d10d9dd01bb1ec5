#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Scene/MetalRender/Draws/PreparedPass.h"
#include "Shader/SceneMetalProgram.h"

namespace zadaradud::render {

// The texture slot that a shader means by "g_Texture0" to "g_Texture12".
std::optional<std::uint32_t> CustomShaderTextureSlot(std::string_view name);

}  // namespace zadaradud::render

namespace zadaradud::metal {

inline constexpr std::string_view kSamplerPrefix = "_we_Sampler_";  // of a texture's own sampler

// The slot whose video a name like "_we_VideoChroma3" belongs to.
std::optional<std::uint64_t> VideoChromaSlot(std::string_view name, std::string_view prefix);

// Where a program wants its uniforms, textures and samplers.
struct MetalResourcePlan {
  StageIndices uniformBuffer;
  std::vector<MetalRenderTextureSlotBinding> slots;  // by texture slot
  StageIndices chromaTexture, chromaSampler;         // of the video that the program reads in two planes
  std::optional<std::uint64_t> videoPlaneSlot;       // none for most programs
  StringMap<StageIndices> unknownTextures;           // by names that no material can fill
};

// Fills the plan for a material with so many texture slots. False, with a text for a person, for a program that asks
// for something that no material has.
bool BuildMetalResourcePlan(std::span<const SceneMetalStage> stages, const MetalShaderReflection& reflection,
                            std::size_t slotCount, MetalResourcePlan& plan, std::string& error);

}  // namespace zadaradud::metal
