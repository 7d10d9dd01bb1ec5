#include "Scene/Parse/Materials/FlushPendingMetalTranslations.h"

#include <memory>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "Scene/Parse/ParseSession.h"
#include "Scene/Scene.h"
#include "Scene/StructuralRejection.h"
#include "Shader/SceneMetalProgram.h"
#include "Shader/ToSceneMetalStage.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

// The one slot that shows a video whose planes the program could sample itself.
std::optional<std::uint32_t> VideoSlot(const Scene& scene, const std::vector<std::string>& textureNames) {
  std::optional<std::uint32_t> found;
  for (std::uint32_t slot = 0; slot < textureNames.size(); ++slot) {
    const SceneTexture* const texture = Find(scene.textures, textureNames[slot]);
    if (!texture || !texture->isClip) continue;
    if (found || !metal::MetalVideoTextureRejection(scene, texture->name).empty()) return std::nullopt;
    found = slot;
  }
  return found;
}

std::shared_ptr<SceneMetalProgram> MakeProgram(const shader::TranslatorShaderOutput& output) {
  auto program = std::make_shared<SceneMetalProgram>();
  program->stages = shader::ToSceneMetalStages(output.stages);
  program->reflection = output.reflection;
  if (program->stages.empty() || program->reflection.empty())
    program->error = "metal translation produced no usable shader";
  return program;
}

void OfferVideoVariant(SceneMetalProgram& program, PendingMetalTranslation&& translation, std::uint32_t videoSlot) {
  program.variantInputs = std::make_shared<const SceneMetalVariantInputs>(
      SceneMetalVariantInputs{.sceneId = std::move(translation.sceneId),
                              .shaderName = std::move(translation.shaderName),
                              .units = std::move(translation.units),
                              .info = std::move(translation.info),
                              .textureInfos = std::move(translation.textures),
                              .includes = std::move(translation.includes),
                              .planeSlot = videoSlot});
}

}  // namespace

void FlushPendingMetalTranslations(Scene& scene) {
  std::vector<PendingMetalTranslation> translations = std::exchange(g_pending_metal_translations, {});
  g_parse_layer_index = nullptr;
  if (translations.empty() || !metal::SceneMetalStructuralRejection(scene).empty()) return;
  // Most layers of a large scene are drawn by the same few programs. Those that show a video have their own.
  std::unordered_map<const shader::TranslatorShaderOutput*, std::shared_ptr<const SceneMetalProgram>> shared;
  for (PendingMetalTranslation& translation : translations) {
    if (!translation.shader) continue;
    std::shared_ptr<const SceneMetalProgram>& installed = translation.shader->metalProgram;
    const std::optional<std::uint32_t> videoSlot = VideoSlot(scene, translation.textureNames);
    if (!videoSlot && (installed = shared[translation.output.get()])) continue;

    const std::shared_ptr<SceneMetalProgram> program = MakeProgram(*translation.output);
    installed = program;
    if (!program->error.empty()) {
      ZLOG_ERROR("metal translation of '%s' failed: %s", translation.shaderName.c_str(), program->error.c_str());
    } else if (videoSlot) {
      OfferVideoVariant(*program, std::move(translation), *videoSlot);
      scene.variantPrograms.push_back(program);
    } else {
      shared[translation.output.get()] = program;
    }
  }
}

}  // namespace zadaradud
