#include <unordered_set>
#include <utility>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/Camera/CameraBindings.h"
#include "Runtime/Layers/LightLayers.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

namespace {

void Forget(const SceneNode& node, IShaderValueUpdater* updater, std::unordered_set<const SceneMaterial*>& materials) {
  if (node.mesh)
    for (const std::shared_ptr<SceneMaterial>& material : node.mesh->materials)
      if (material) materials.insert(material.get());
  if (updater) updater->ForgetNode(&node);
  for (const std::shared_ptr<SceneNode>& child : node.Children()) Forget(*child, updater, materials);
}

}  // namespace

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

  Scene* const scene = context_.scene;
  std::unordered_set<const SceneMaterial*> materials;
  for (const std::shared_ptr<SceneNode>& root : retiredLayers_)
    Forget(*root, scene ? scene->shaderValueUpdater.get() : nullptr, materials);
  context_.materials->ForgetMaterials(materials);
  if (scene)
    for (const std::string& image : retiredImages_) scene->textures.erase(image);

  retiredImages_.clear();
  retiredLayers_.clear();
}

}  // namespace zadaradud
