// What a destroyed layer leaves behind, and its release once the renderer no longer draws it.
#include <algorithm>
#include <unordered_set>
#include <utility>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/Camera/CameraBindings.h"
#include "Runtime/Layers/DrawnNodes.h"
#include "Runtime/Layers/EffectCards.h"
#include "Runtime/Layers/LightLayers.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Scene/IImageParser.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

using Cameras = std::vector<std::shared_ptr<SceneCamera>>;

// Those that draw the nodes into their effects or into a picture of their own. Other layers may go on reading that.
Cameras TakeOwnCameras(Scene& scene, const std::vector<const SceneNode*>& nodes) {
  Cameras cameras;
  const auto take = [&](const std::string& name) {
    if (auto entry = scene.cameras.extract(name)) cameras.push_back(std::move(entry.mapped()));
  };
  for (const SceneNode* node : nodes) {
    if (const SceneCamera* const own = scene.FindCamera(node->camera); own && own->effectLayer) take(node->camera);
    if (node->id == 0 || scene.compositeLayers.contains(node->id)) continue;
    take(LayerCompositeCamera(node->id));
    scene.renderTargets.erase(LayerCompositeTargetKey(node->id));
  }
  return cameras;
}

template <class Visit>
void VisitTargets(const SceneImageEffectLayer& chain, Visit visit) {
  visit(chain.FirstTarget());
  visit(chain.SecondTarget());
  for (const std::string& buffer : chain.buffers) visit(buffer);
  for (std::size_t i = 0; i < chain.EffectCount(); ++i) {
    if (!chain.GetEffect(i)) continue;
    for (const SceneImageEffect::Command& command : chain.GetEffect(i)->commands) {
      visit(command.source);
      visit(command.destination);
    }
  }
}

// Effects of several layers may share a buffer.
void RemoveUnusedTargets(Scene& scene, const Cameras& gone) {
  StringSet unused;
  for (const std::shared_ptr<SceneCamera>& camera : gone)
    if (camera->effectLayer) VisitTargets(*camera->effectLayer, [&](const std::string& name) { unused.insert(name); });
  if (unused.empty()) return;
  Erase(unused, kOutputTarget);
  for (const std::int32_t id : scene.compositeLayers) unused.erase(LayerCompositeTargetKey(id));
  for (const auto& [name, camera] : scene.cameras)
    if (camera->effectLayer) VisitTargets(*camera->effectLayer, [&](const std::string& used) { unused.erase(used); });
  for (const std::string& name : unused) scene.renderTargets.erase(name);
}

}  // namespace

std::size_t RuntimeLayers::TargetBytesOf(std::string_view layer) const {
  constexpr std::size_t kBytesPerPixel = 4;
  const SceneNode* const node = context_.nodes->FindNode(layer);
  const SceneCamera* const camera = node && context_.scene ? context_.scene->FindCamera(node->camera) : nullptr;
  if (!camera || !camera->effectLayer) return 0;
  StringSet names;
  VisitTargets(*camera->effectLayer, [&](const std::string& name) { names.insert(name); });
  Erase(names, kOutputTarget);
  std::size_t bytes = 0;
  for (const std::string& name : names)
    if (const SceneRenderTarget* const target = Find(context_.scene->renderTargets, name))
      bytes += kBytesPerPixel * std::max(target->width, 0) * std::max(target->height, 0);
  return bytes;
}

void RuntimeLayers::RetireLayer(std::shared_ptr<SceneNode> root) {
  if (!root) return;
  context_.cameras->ForgetShots(*root);
  context_.lights->ForgetLights(*root);
  retiredLayers_.push_back(std::move(root));
}

void RuntimeLayers::RetireImage(std::string name) { retiredImages_.push_back(std::move(name)); }

void RuntimeLayers::ReleaseRetiredLayers() {
  if (retiredLayers_.empty() && retiredImages_.empty()) return;
  // The render graph still refers to them until the render thread has taken the change.
  if (context_.changes->SceneGraphMutated()) return;

  std::vector<const SceneNode*> nodes;
  for (const std::shared_ptr<SceneNode>& root : retiredLayers_)
    std::ranges::copy(SubtreeOf(*root), std::back_inserter(nodes));
  Scene* const scene = context_.scene;
  const Cameras cameras = scene ? TakeOwnCameras(*scene, nodes) : Cameras();
  for (const std::shared_ptr<SceneCamera>& camera : cameras)
    if (camera->effectLayer) AppendNodesOf(*camera->effectLayer, nodes);

  std::unordered_set<const SceneMaterial*> materials;
  for (const SceneNode* node : nodes) {
    if (scene && scene->shaderValueUpdater) scene->shaderValueUpdater->ForgetNode(node);
    if (!node->mesh) continue;
    for (const std::shared_ptr<SceneMaterial>& material : node->mesh->materials) materials.insert(material.get());
  }
  context_.materials->ForgetMaterials(materials);
  context_.values->ReleaseRetiredValues([this](const LiveValues::Values& gone) {
    context_.materials->ForgetValues(gone);
    for (const DynamicValue* value : gone) context_.cards->ForgetValue(value);
  });

  if (scene) {
    RemoveUnusedTargets(*scene, cameras);
    for (const std::string& image : retiredImages_) {
      scene->textures.erase(image);
      if (scene->imageSource) scene->imageSource->RemoveImage(image);
    }
  }
  retiredImages_.clear();
  retiredLayers_.clear();
}

}  // namespace zadaradud
