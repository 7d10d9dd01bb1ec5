#include "Scene/RenderCommon/SceneTree.h"

#include <algorithm>

#include "Scene/DrawnPlace.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"

namespace zadaradud {

SceneTree::SceneTree(const Scene& scene) {
  if (!scene.sceneGraph) return;
  facts_.reserve(scene.sceneGraph->Children().size() + 1);
  std::vector<SceneNode*> open{scene.sceneGraph.get()};
  while (!open.empty()) {
    SceneNode* node = open.back();
    open.pop_back();
    nodes_.push_back(node);

    const Facts above = (*this)[node->Parent()];
    // What is inside a composition whose picture others show is drawn there while the composition itself is hidden.
    const bool insidePicture = above.producing && above.composite == node->Parent();
    Facts& facts = facts_[node];
    facts.owner = !node->name.empty() || !above.owner ? node : above.owner;
    facts.composite = IsComposition(scene, *node) ? node : above.composite;
    facts.hidden = above.hidden || !node->visible;
    facts.omitted = (above.omitted && !insidePicture) || (!node->visible && node->omitWhileHidden);
    facts.producing = IsShownByOthers(scene, *node);

    const auto& children = node->Children();
    for (auto child = children.rbegin(); child != children.rend(); ++child)
      if (*child) open.push_back(child->get());
  }
  for (auto node = nodes_.rbegin(); node != nodes_.rend(); ++node)
    if (facts_[*node].producing && (*node)->Parent()) facts_[(*node)->Parent()].producing = true;
}

const SceneTree::Facts& SceneTree::operator[](const SceneNode* node) const {
  static const Facts outside;
  const auto it = facts_.find(node);
  return it == facts_.end() ? outside : it->second;
}

bool IsShownByOthers(const Scene& scene, const SceneNode& node) {
  return node.hasLayerComposite || (node.id != 0 && scene.compositeLayers.contains(node.id));
}

SceneImageEffectLayer* ActiveEffectLayer(const Scene& scene, const SceneNode& node) {
  const SceneCamera* camera = scene.FindCamera(node.camera);
  return camera && camera->effectLayer && !camera->effectLayer->bypassed ? camera->effectLayer.get() : nullptr;
}

bool CanDraw(const SceneMesh& mesh, std::size_t materialSlot) {
  return materialSlot < mesh.materials.size() && mesh.materials[materialSlot] && mesh.materials[materialSlot]->shader;
}

bool SubtreeHasMesh(const SceneNode& node) {
  std::vector<const SceneNode*> open{&node};
  while (!open.empty()) {
    const SceneNode* next = open.back();
    open.pop_back();
    if (next->mesh) return true;
    for (const auto& child : next->Children())
      if (child) open.push_back(child.get());
  }
  return false;
}

bool IsMirror(const SceneNode& node) {
  if (node.reflectionClass != ReflectionClass::Model || !node.mesh) return false;
  const auto& materials = node.mesh->materials;
  return std::ranges::any_of(*node.mesh->submeshes, [&](const SceneMesh::Submesh& submesh) {
    const auto slot = static_cast<std::size_t>(submesh.materialIndex);
    return slot < materials.size() && materials[slot] &&
           std::ranges::find(materials[slot]->textures, kReflectionTarget) != materials[slot]->textures.end();
  });
}

}  // namespace zadaradud
