#include "Scene/MetalRender/Targets/TextureResolutions.h"

#include <algorithm>
#include <cmath>

#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "Scene/ScenePostProcess.h"
#include "Scene/TargetNames.h"
#include "Scene/TextureUniforms.h"

namespace zadaradud::render {
namespace {

void SetConstant(SceneMaterial& material, std::string_view name, const ShaderValue& value) {
  const auto known = material.constants.find(name);
  if (known != material.constants.end())
    known->second = value;
  else
    material.constants.emplace(name, value);
}

bool FollowsOutput(const SceneRenderTarget& target) { return target.screenBound && target.screenRoot; }

void TellMaterials(const Scene& scene, const SceneNode& node) {
  if (!node.mesh) return;
  for (const auto& material : node.mesh->materials) {
    if (!material) continue;
    for (std::size_t slot = 0; slot < std::min(material->textures.size(), kTextureSlots); ++slot) {
      const SceneRenderTarget* const target = scene.FindRenderTarget(material->textures[slot]);
      if (!target || !FollowsOutput(*target)) continue;
      const auto width = static_cast<float>(target->width), height = static_cast<float>(target->height);
      SetConstant(*material, TextureUniforms(slot).resolution, {width, height, width, height});
    }
  }
}

// The step from one texel to the next, for passes that blur.
void TellTexelStep(const Scene& scene, const ScenePostProcessPass& pass) {
  if (!pass.node->mesh || !(pass.texelStep > 0)) return;
  const SceneRenderTarget* const output = scene.FindRenderTarget(kOutputTarget);
  for (const auto& material : pass.node->mesh->materials) {
    if (!material || material->textures.empty()) continue;
    const SceneRenderTarget* const source = scene.FindRenderTarget(material->textures[0]);
    if (!source || source->width <= 0 || source->height <= 0) continue;
    float x = pass.texelStep / float(source->width), y = pass.texelStep / float(source->height);
    const bool scaled = FollowsOutput(*source) && std::isfinite(source->scale) && source->scale > 0;
    if (scaled && output && output->width > 0 && output->height > 0) {
      // Whatever the source's size was rounded to.
      x = pass.texelStep / float(source->scale) / float(output->width);
      y = pass.texelStep / float(source->scale) / float(output->height);
    }
    SetConstant(*material, "g_RenderVar0", {x, y, -x, -y});
  }
}

// A glow is as wide on every picture: it spreads by shares of the shorter side, also of what isn't drawn.
void TellGlowStep(const Scene& scene, const ScenePostProcessPass& pass) {
  constexpr double kStepsPerSide = 135;
  const SceneRenderTarget* const output = scene.FindRenderTarget(kOutputTarget);
  if (!pass.node->mesh || !output || output->width <= 0 || output->height <= 0) return;
  const double step =
      std::min(output->width * scene.rasterWindow[0], output->height * scene.rasterWindow[1]) / kStepsPerSide;
  for (const auto& material : pass.node->mesh->materials) {
    if (!material) continue;
    const auto constant = material->constants.find("g_GlowStep");
    if (constant != material->constants.end())
      constant->second = {float(step / output->width), float(step / output->height), 0, 0};
  }
}

}  // namespace

void RefreshScreenBoundTextureResolutions(Scene& scene) {
  std::vector<const SceneNode*> nodes;
  if (scene.sceneGraph) nodes.push_back(scene.sceneGraph.get());
  while (!nodes.empty()) {
    const SceneNode& node = *nodes.back();
    nodes.pop_back();
    TellMaterials(scene, node);
    for (const auto& child : node.Children()) nodes.push_back(child.get());
  }
  for (const auto& [name, camera] : scene.cameras) {
    if (!camera || !camera->effectLayer) continue;
    for (std::size_t i = 0; i < camera->effectLayer->EffectCount(); ++i) {
      for (const SceneImageEffectNode& pass : camera->effectLayer->GetEffect(i)->passes) {
        if (pass.node) TellMaterials(scene, *pass.node);
      }
    }
  }
  for (const auto& process : scene.postProcess) {
    if (!process) continue;
    for (const auto& step : process->steps) {
      const auto* const pass = std::get_if<ScenePostProcessPass>(&step);
      if (!pass || !pass->node) continue;
      TellMaterials(scene, *pass->node);
      TellTexelStep(scene, *pass);
      TellGlowStep(scene, *pass);
    }
  }
}

}  // namespace zadaradud::render
