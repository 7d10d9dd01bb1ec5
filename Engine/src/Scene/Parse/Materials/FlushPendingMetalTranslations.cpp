#include "Scene/Parse/Materials/FlushPendingMetalTranslations.h"

#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "Scene/MetalRender/Passes/SupportChecks.h"
#include "Scene/Parse/ParseSession.h"
#include "Scene/Scene.h"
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

std::shared_ptr<SceneMetalProgram> MakeProgram(PendingMetalTranslation&& translation, Scene& scene) {
  auto program = std::make_shared<SceneMetalProgram>();
  program->stages = shader::ToSceneMetalStages(translation.stages);
  program->reflection = std::move(translation.reflection);
  if (program->stages.empty() || program->reflection.empty()) {
    program->error = "metal translation produced no usable shader";
    ZLOG_ERROR("metal translation of '%s' failed: %s", translation.shaderName.c_str(), program->error.c_str());
    return program;
  }

  const std::optional<std::uint32_t> videoSlot = VideoSlot(scene, translation.textureNames);
  if (!videoSlot) return program;
  program->variantInputs = std::make_shared<const SceneMetalVariantInputs>(
      SceneMetalVariantInputs{.sceneId = std::move(translation.sceneId),
                              .shaderName = std::move(translation.shaderName),
                              .units = std::move(translation.units),
                              .info = std::move(translation.info),
                              .textureInfos = std::move(translation.textures),
                              .includes = std::move(translation.includes),
                              .planeSlot = *videoSlot});
  scene.variantPrograms.push_back(program);
  return program;
}

}  // namespace

void FlushPendingMetalTranslations(Scene& scene) {
  std::vector<PendingMetalTranslation> translations = std::exchange(g_pending_metal_translations, {});
  g_parse_layer_index = nullptr;
  if (translations.empty() || !metal::SceneMetalStructuralRejection(scene).empty()) return;
  for (PendingMetalTranslation& translation : translations) {
    const std::shared_ptr<SceneShader> shader = translation.shader;
    if (shader) shader->metalProgram = MakeProgram(std::move(translation), scene);
  }
}

}  // namespace zadaradud
