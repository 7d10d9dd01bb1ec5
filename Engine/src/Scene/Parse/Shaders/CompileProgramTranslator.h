// One shader program, from its sources to what the renderer draws with: out of a cache, or by the translator.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "Scene/Parse/Shaders/ShaderIncludes.h"
#include "Shader/TranslatorShader.h"

namespace zadaradud {

struct ProgramSources {
  std::string_view sceneId;
  std::string_view shaderName;
  std::span<WPShaderUnit> units;  // each learns what was found out of its stage
  WPShaderInfo& info;             // gains what the shader declares; what it holds already stays
  std::span<const WPShaderTexInfo> textures;
  std::optional<std::uint32_t> planeSlot;  // the texture that is a video in two planes
};

// Null when that failed: `error` then says why, and nothing else has changed.
//
// Programs are kept for later when the environment has a file system mounted under the name "cache".
std::shared_ptr<const shader::TranslatorShaderOutput> CompileProgramTranslator(const ProgramSources& sources,
                                                                               const TranslatorCompileEnv& env,
                                                                               std::string& error);

}  // namespace zadaradud
