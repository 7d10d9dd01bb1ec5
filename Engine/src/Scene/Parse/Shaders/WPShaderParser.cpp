#include "Scene/Parse/Shaders/WPShaderParser.h"

#include <utility>

#include "Fs/PhysicalFs.h"
#include "Fs/VFS.h"
#include "Scene/Parse/Shaders/CompileProgramTranslator.h"
#include "Utils/Log.h"

namespace zadaradud {

void WPShaderParser::BeginShaderSession() {
  ClearProgramCache();
  ResetStartupMetrics();
  ThreadShaderState::OfThisThread().texts.emplace();
}

void WPShaderParser::EndShaderSession() {
  const ShaderStartupMetrics metrics = GetStartupMetrics();
  ZLOG_INFO("shader programs: %llu restored, %llu compiled in %.1f ms, %.1f ms reading the cache",
            static_cast<unsigned long long>(metrics.restored), static_cast<unsigned long long>(metrics.compiled),
            metrics.compile_ms, metrics.cache_read_ms);
  ClearProgramCache();
  ThreadShaderState::OfThisThread().texts.reset();
}

ShaderStartupMetrics WPShaderParser::GetStartupMetrics() { return ThreadShaderState::OfThisThread().metrics; }
void WPShaderParser::ResetStartupMetrics() { ThreadShaderState::OfThisThread().metrics = {}; }
void WPShaderParser::ClearProgramCache() { ThreadShaderState::OfThisThread().Clear(); }

std::shared_ptr<const shader::TranslatorShaderOutput> WPShaderParser::CompileToMslTranslator(
    std::string_view sceneId, std::string_view shaderName, std::span<WPShaderUnit> units, const fs::VFS& vfs,
    WPShaderInfo& info, std::span<const WPShaderTexInfo> textures, std::optional<std::uint32_t> planeSlot,
    shader::ShaderIncludeTexts* includes) {
  std::string error;
  auto output = CompileProgramTranslator({sceneId, shaderName, units, info, textures, planeSlot},
                                         {.vfs = &vfs, .record = includes}, error);
  const std::string name(shaderName);
  if (!output) {
    ZLOG_ERROR("shader '%s' failed to compile: %s", name.c_str(), error.c_str());
  } else if (output->stages.size() != units.size()) {
    ZLOG_ERROR("Translator shader returned %zu metal stages for %zu units in '%s'", output->stages.size(), units.size(),
               name.c_str());
    return nullptr;
  }
  return output;
}

bool WPShaderParser::CompileMslVariant(const SceneMetalVariantInputs& inputs, const std::string& cacheFolder,
                                       std::vector<shader::TranslatorShaderMetalStage>& stages, std::string* reflection,
                                       std::string* error) {
  const auto fail = [&](std::string reason) {
    if (error) *error = std::move(reason);
    return false;
  };
  fs::VFS cache;
  const bool cached = !cacheFolder.empty() && cache.Mount("/cache", fs::CreatePhysicalFs(cacheFolder, true), "cache");
  if (!cacheFolder.empty() && !cached) ZLOG_INFO("metal variant cache folder unavailable: %s", cacheFolder.c_str());

  std::vector<WPShaderUnit> units = inputs.units;
  WPShaderInfo info = inputs.info;
  std::string reason;
  const auto output =
      CompileProgramTranslator({inputs.sceneId, inputs.shaderName, units, info, inputs.textureInfos, inputs.planeSlot},
                               {.vfs = cached ? &cache : nullptr, .replay = &inputs.includes}, reason);
  if (!output) return fail(std::move(reason));
  if (output->stages.size() != units.size()) return fail("the plane variant produced the wrong number of stages");
  if (reflection) *reflection = output->reflection;
  stages = output->stages;
  return true;
}

}  // namespace zadaradud
