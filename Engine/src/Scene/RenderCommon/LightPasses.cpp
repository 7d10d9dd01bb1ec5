#include "Scene/RenderCommon/LightPasses.h"

#include <algorithm>

#include "Scene/RenderCommon/DrawEmitter.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/ScenePostProcess.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

using DepthCompare = rg::DrawPass::DepthCompare;

constexpr std::string_view kLightBuffer = "_rt_volumetricsLightBuffer";
constexpr std::string_view kVolumeDepth = "_rt_volumetricsSingle";

std::vector<SceneNode*> CollectCasters(const SceneTree& tree) {
  std::vector<SceneNode*> casters;
  std::ranges::copy_if(tree.nodes(), std::back_inserter(casters), [&](const SceneNode* node) {
    return node->castShadow && !tree[node].hidden && node->mesh && !node->shadowSlots.empty();
  });
  return casters;
}

std::vector<std::string> ShadowTextures(const Scene& scene, const SceneMaterial& material) {
  std::vector<std::string> textures;
  for (const std::string& name : material.textures)
    textures.emplace_back(name.starts_with(kLinkPrefix) ? std::string_view() : scene.ResolveRenderTargetName(name));
  return textures;
}

void SetCull(GraphRecorder& recorder, CullMode cull) {
  if (auto* draw = dynamic_cast<rg::DrawPass*>(recorder.graph->getPass(recorder.passes.back().pass)))
    draw->desc.cullOverride = cull;
}

void AddLightVolume(const SceneVolumetricLight& volume, GraphRecorder& recorder, DrawEmitter& emitter) {
  rg::DrawPass::Desc back;
  back.node = back.layerNode = volume.backNode.get();
  back.target = kVolumeDepth;
  back.depthOnly = back.clearsDepth = true;
  back.clearDepth = 1;
  back.depthOverride = {true, true, DepthCompare::LessOrEqual};
  recorder.addDraw("volumetric back faces", std::move(back));

  const bool eyeMayBeInside = volume.frontNode != volume.fullScreenNode;
  const auto light = [&](SceneNode* node, CullMode cull) {
    const std::size_t before = recorder.passes.size();
    emitter.drawNode({node, node, 0, std::string(kLightBuffer)});
    if (recorder.passes.size() > before) SetCull(recorder, cull);
  };
  light(volume.frontNode.get(), eyeMayBeInside ? CullMode::Back : CullMode::None);
  light(volume.fullScreenNode.get(), CullMode::None);
}

}  // namespace

void AddShadowPasses(const Scene& scene, const SceneTree& tree, GraphRecorder& recorder) {
  if (scene.shadows.views.empty() || !scene.renderTargets.contains(std::string(kShadowAtlas))) return;
  const std::vector<SceneNode*> casters = CollectCasters(tree);
  bool first = true;
  for (const ShadowView& view : scene.shadows.views) {
    for (std::size_t face = 0; face < view.cameraKeys.size(); ++face) {
      for (SceneNode* caster : casters) {
        const auto& materials = caster->mesh->materials;
        const std::size_t submeshes =
            std::min(caster->shadowSlots.size(), std::max<std::size_t>(1, caster->mesh->submeshes->size()));
        for (std::size_t submesh = 0; submesh < submeshes; ++submesh) {
          const std::uint32_t material = caster->shadowSlots[submesh];
          if (!CanDraw(*caster->mesh, material)) continue;
          const float* rect = &view.faceRects[4 * face];
          rg::DrawPass::Desc desc;
          desc.node = desc.layerNode = caster;
          desc.textures = ShadowTextures(scene, *materials[material]);
          desc.target = kShadowAtlas;
          desc.camera = view.cameraKeys[face];
          desc.submesh = submesh;
          desc.material = material;
          desc.viewport = {rect[0], rect[1], rect[2], rect[3]};
          desc.depthOnly = true;
          desc.clearsDepth = std::exchange(first, false);
          desc.depthOverride = {true, true, DepthCompare::Greater};
          desc.depthBias = {-2.0f, -0.01f};
          recorder.addDraw(materials[material]->name, std::move(desc));
        }
      }
    }
  }
}

void AddVolumetricPasses(const Scene& scene, GraphRecorder& recorder, DrawEmitter& emitter) {
  if (scene.volumetricLights.empty()) return;
  const std::size_t earlier = recorder.passes.size();
  recorder.clearTarget(std::string(kLightBuffer), true);
  for (const SceneVolumetricLight& volume : scene.volumetricLights) {
    const SceneLight* light = volume.light;
    if (light && light->Has(SceneLight::kCastVolumetrics) && light->node && light->node->visible)
      AddLightVolume(volume, recorder, emitter);
  }
  if (scene.volumetricsPostProcess) {
    for (const auto& step : scene.volumetricsPostProcess->steps)
      if (const auto* pass = std::get_if<ScenePostProcessPass>(&step))
        emitter.drawNode({pass->node.get(), pass->node.get(), 0, recorder.resolve(pass->output)});
  }

  rg::RenderGraph& graph = *recorder.graph;
  for (std::size_t i = 0; i < earlier; ++i) graph.orderBefore(recorder.passes[i].pass, recorder.passes[earlier].pass);
  for (std::size_t i = earlier + 1; i < recorder.passes.size(); ++i)
    graph.orderBefore(recorder.passes[i - 1].pass, recorder.passes[i].pass);
}

}  // namespace zadaradud
