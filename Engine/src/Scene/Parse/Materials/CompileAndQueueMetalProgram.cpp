#include "Scene/Parse/Materials/CompileAndQueueMetalProgram.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "Scene/Parse/ParseSession.h"
#include "Scene/Parse/Shaders/WPShaderParser.h"
#include "Shader/CompileTranslatorShader.h"
#include "Shader/FallbackSources.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

struct ShaderFallbackAttempt {
  bool fallbackVertex;
  bool fallbackFragment;
  bool keepPointGeometry;
};

// The least loss first.
constexpr ShaderFallbackAttempt kFallbackAttempts[] = {
    {false, true, true}, {false, false, false}, {false, true, false}, {true, false, false}, {true, true, false}};

class ProgramCompile {
 public:
  ProgramCompile(std::string_view sceneId, const std::string& shaderName, std::span<WPShaderUnit> units,
                 const fs::VFS& vfs, WPShaderInfo& info, std::span<const WPShaderTexInfo> textures)
      : sceneId_(sceneId), name_(shaderName), units_(units), vfs_(vfs), info_(info), textures_(textures) {}

  std::optional<PendingMetalTranslation> Compile() {
    PendingMetalTranslation translation;
    translation.units.assign(units_.begin(), units_.end());
    translation.info = info_;
    translation.output = WPShaderParser::CompileToMslTranslator(sceneId_, name_, units_, vfs_, info_, textures_,
                                                                std::nullopt, &translation.includes);
    if (!translation.output) return std::nullopt;
    return translation;
  }

  std::optional<PendingMetalTranslation> CompileWithFallbacks() {
    const std::string error = shader::LastTranslatorShaderError();
    const std::vector<WPShaderUnit> units(units_.begin(), units_.end());
    const WPShaderInfo info = info_;
    for (const ShaderFallbackAttempt& attempt : kFallbackAttempts) {
      const bool replaces = attempt.fallbackVertex || attempt.fallbackFragment;
      if (!info.pointGeometry && (attempt.keepPointGeometry || !replaces)) continue;
      Restore(units, info);
      Apply(attempt);
      if (auto translation = Compile()) {
        if (info.pointGeometry && !attempt.keepPointGeometry)
          ZLOG_ERROR("the geometry stage of '%s' could not be translated; it is drawn without it: %s", name_.c_str(),
                     error.c_str());
        if (replaces) NoteFallback(error);
        return translation;
      }
    }
    Restore(units, info);
    ZLOG_ERROR("the shader '%s' could not be translated and neither could the fallback shader: %s", name_.c_str(),
               error.c_str());
    return std::nullopt;
  }

 private:
  void Restore(const std::vector<WPShaderUnit>& units, const WPShaderInfo& info) {
    std::ranges::copy(units, units_.begin());
    info_ = info;
  }

  void Apply(const ShaderFallbackAttempt& attempt) {
    for (WPShaderUnit& unit : units_) {
      if (attempt.fallbackVertex && unit.kind == ShaderType::Vertex) unit.source = shader::kFallbackVertexSource;
      if (attempt.fallbackFragment && unit.kind == ShaderType::Fragment) unit.source = shader::kFallbackFragmentSource;
    }
    if (!info_.pointGeometry || attempt.keepPointGeometry) return;
    info_.pointGeometry = nullptr;
    info_.combos["GS_ENABLED"] = "0";
  }

  // Many materials may share a broken shader; the log tells of it once per build.
  void NoteFallback(const std::string& error) {
    constexpr std::size_t kMostDetail = 240;
    const std::string detail = error.substr(0, std::min(error.find('\n'), kMostDetail));
    std::string notice = "the shader '" + name_ + "' could not be translated to Metal";
    if (!detail.empty() && detail != "no shader error") notice += " (" + detail + ")";
    if (std::ranges::find(g_shader_failures, notice) != g_shader_failures.end()) return;
    ZLOG_ERROR("%s; it is drawn with the fallback shader", notice.c_str());
    g_shader_failures.push_back(std::move(notice));
  }

  const std::string_view sceneId_;
  const std::string& name_;
  const std::span<WPShaderUnit> units_;
  const fs::VFS& vfs_;
  WPShaderInfo& info_;
  const std::span<const WPShaderTexInfo> textures_;
};

}  // namespace

bool CompileAndQueueMetalProgram(const std::shared_ptr<SceneShader>& shader, std::string_view sceneId,
                                 std::span<WPShaderUnit> units, const fs::VFS& vfs, WPShaderInfo& info,
                                 std::span<const WPShaderTexInfo> textures, std::vector<std::string> textureNames) {
  auto& queue = g_pending_metal_translations;
  // A material compiles its program several times while its textures settle; only the last one counts.
  if (!queue.empty() && queue.back().shader == shader) queue.pop_back();

  ProgramCompile program(sceneId, shader->name, units, vfs, info, textures);
  std::optional<PendingMetalTranslation> translation = program.Compile();
  if (!translation) translation = program.CompileWithFallbacks();
  if (!translation) return false;

  shader->programKey = translation->output->programKey;
  translation->shader = shader;
  translation->shaderName = shader->name;
  translation->sceneId = sceneId;
  translation->textures.assign(textures.begin(), textures.end());
  translation->textureNames = std::move(textureNames);
  queue.push_back(*std::move(translation));
  return true;
}

}  // namespace zadaradud
