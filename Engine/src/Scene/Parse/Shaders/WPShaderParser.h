// Shader programs for those who build a scene. Everything here works on the calling thread, and on its cache alone.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Scene/Parse/Shaders/ThreadShaderState.h"
#include "Shader/SceneMetalProgram.h"
#include "Shader/TranslatorShader.h"

namespace zadaradud {

class WPShaderParser {
 public:
  // A session is the loading of one scene. Its end logs what the shaders took.
  static void BeginShaderSession();
  static void EndShaderSession();

  static ShaderStartupMetrics GetStartupMetrics();
  static void ResetStartupMetrics();
  static void ClearProgramCache();

  // Compiles the units into as many stages, or takes them from a cache: equal programs of a session are one object.
  // `info` gives the combos and gains what the shader declares; `includes` gets the files that were read, for
  // CompileMslVariant. Null after a log line when that fails.
  static std::shared_ptr<const shader::TranslatorShaderOutput> CompileToMslTranslator(
      std::string_view sceneId, std::string_view shaderName, std::span<WPShaderUnit> units, const fs::VFS& vfs,
      WPShaderInfo& info, std::span<const WPShaderTexInfo> textures,
      std::optional<std::uint32_t> planeSlot = std::nullopt, shader::ShaderIncludeTexts* includes = nullptr);

  // The same program once more, which now samples a video's two planes. Without a folder nothing is cached.
  static bool CompileMslVariant(const SceneMetalVariantInputs& inputs, const std::string& cacheFolder,
                                std::vector<shader::TranslatorShaderMetalStage>& stages, std::string* reflection,
                                std::string* error);
};

}  // namespace zadaradud
