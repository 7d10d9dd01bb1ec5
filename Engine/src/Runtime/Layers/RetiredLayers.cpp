#include <unordered_set>
#include <utility>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/Camera/CameraBindings.h"
#include "Runtime/Layers/LightLayers.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/IImageParser.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

namespace {

// The list is its own queue: a tree may be deeper than the stack.
std::vector<const SceneNode*> AllNodes(const std::vector<std::shared_ptr<SceneNode>>& roots) {
  std::vector<const SceneNode*> nodes;
  for (const std::shared_ptr<SceneNode>& root : roots) nodes.push_back(root.get());
  for (std::size_t i = 0; i < nodes.size(); ++i)
    for (const std::shared_ptr<SceneNode>& child : nodes[i]->Children()) nodes.push_back(child.get());
  return nodes;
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
  for (const SceneNode* node : AllNodes(retiredLayers_)) {
    if (scene && scene->shaderValueUpdater) scene->shaderValueUpdater->ForgetNode(node);
    if (!node->mesh) continue;
    for (const std::shared_ptr<SceneMaterial>& material : node->mesh->materials) materials.insert(material.get());
  }
  context_.materials->ForgetMaterials(materials);
  for (const std::string& image : retiredImages_) {
    if (scene) scene->textures.erase(image);
    if (scene && scene->imageSource) scene->imageSource->RemoveImage(image);
  }

  retiredImages_.clear();
  retiredLayers_.clear();
}

}  // namespace zadaradud
