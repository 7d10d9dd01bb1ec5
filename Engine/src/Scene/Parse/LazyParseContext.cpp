#include "Scene/Parse/LazyParseContext.h"

#include <utility>

#include "Scene/Parse/ParseSession.h"
#include "Scene/Parse/Shaders/WPShaderParser.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"

namespace zadaradud {

ParseContext MakeLazyParseContext(std::shared_ptr<Scene> scene, fs::VFS& vfs, const LazyParseInputs& inputs) {
  ParseContext ctx;
  ctx.vfs = &vfs;
  ctx.shaderValueUpdater = static_cast<WPShaderValueUpdater*>(scene->shaderValueUpdater.get());
  ctx.canvasWidth = scene->canvasSize[0];
  ctx.canvasHeight = scene->canvasSize[1];
  ctx.runtimeBuild = true;
  ctx.globalShaderValues = inputs.globalShaderValues;
  ctx.orthographic = inputs.orthographic;
  ctx.orthographicSized = inputs.orthographicSized;
  ctx.legacyScene = inputs.legacyScene;
  ctx.getEffectUsed = inputs.getEffectUsed;
  ctx.multisampledModels = inputs.multisampledModels;
  ctx.shadowsActive = scene->shadows.enabled;
  ctx.shadowCasting = !scene->shadows.views.empty();
  ctx.effectCameraNode = scene->cameras.at("effect")->Node();
  ctx.globalCameraNode = scene->cameras.at("global")->Node();
  ctx.perspectiveCameraNode = scene->cameras.at("global_perspective")->Node();
  ctx.scene = std::move(scene);
  return ctx;
}

LazyShaderParseScope::LazyShaderParseScope(const LayerObjectIndex& layerIndex)
    : outerLayerIndex_(std::exchange(g_parse_layer_index, &layerIndex)),
      outerTranslations_(std::exchange(g_pending_metal_translations, {})),
      outerFailures_(std::exchange(g_shader_failures, {})),
      outerShaders_(std::exchange(ThreadShaderState::OfThisThread(), {})) {
  WPShaderParser::BeginShaderSession();
}

LazyShaderParseScope::~LazyShaderParseScope() {
  WPShaderParser::EndShaderSession();
  ThreadShaderState::OfThisThread() = std::move(outerShaders_);
  g_shader_failures = std::move(outerFailures_);
  g_pending_metal_translations = std::move(outerTranslations_);
  g_parse_layer_index = outerLayerIndex_;
}

}  // namespace zadaradud
