#include "Runtime/Layers/RuntimeLayers.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/Bindings/SceneUniforms.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Layers/DrawnNodes.h"
#include "Runtime/Layers/LayerRegistration.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Runtime/Texts/TextCards.h"
#include "Runtime/Texts/TextLayers.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/Text/TextAtlasImages.h"

namespace zadaradud {
namespace {

// The same geometry, with materials of its own.
std::shared_ptr<SceneMesh> CopyMesh(const SceneMesh& original) {
  auto mesh = std::make_shared<SceneMesh>(original.update, original.submeshes);
  mesh->sharedRevision = original.sharedRevision;
  for (const std::shared_ptr<SceneMaterial>& material : original.materials)
    mesh->materials.push_back(material ? std::make_shared<SceneMaterial>(*material) : nullptr);
  return mesh;
}

// All that a build gave the node, and nothing of its place in a tree.
std::shared_ptr<SceneNode> CopyNode(const SceneNode& original, std::string name, std::int32_t id) {
  auto node = std::make_shared<SceneNode>(std::move(name), original.Translate(), original.Scale(), original.Rotation());
  node->id = id;
  node->SetChildFrame(original.ChildFrame());
  node->SetAbsolute(original.Absolute());
  node->renderOverride = original.renderOverride;
  if (original.KeepsToScreen()) node->KeepToScreen(original.drawOffset);
  node->drawFlags.sortClass = original.drawFlags.sortClass;
  node->drawFlags.passthrough = original.drawFlags.passthrough;
  node->visible = original.visible;
  node->omitWhileHidden = original.omitWhileHidden;
  node->suppressOwnDraw = original.suppressOwnDraw;
  node->compositeOnly = original.compositeOnly;
  node->noCopyBackground = original.noCopyBackground;
  node->castShadow = original.castShadow;
  node->shadowSlots = original.shadowSlots;
  node->reflectionClass = original.reflectionClass;
  node->excludedFromReflection = original.excludedFromReflection || original.reflectionClass == ReflectionClass::None;
  node->parallaxDepth = original.parallaxDepth;
  node->parallaxDepthSet = original.parallaxDepthSet;
  if (original.mesh) node->AddMesh(CopyMesh(*original.mesh));
  return node;
}

float UserAlphaOf(const SceneMesh& mesh) {
  const std::shared_ptr<SceneMaterial> material = mesh.FirstMaterial();
  const ShaderValue* const alpha = material ? Find(material->constants, "g_UserAlpha") : nullptr;
  return alpha && !alpha->empty() ? (*alpha)[0] : 1;
}

}  // namespace

void RuntimeLayers::RegisterLayerTemplate(std::string path, std::shared_ptr<SceneNode> node, const Vector2f& size) {
  path = NormalizeTemplatePath(path);
  if (!node || path.empty()) return;
  if (!node->name.empty()) layerTemplatePaths_[node->name] = path;
  templates_.Register(path, std::move(node), size);
}

std::string RuntimeLayers::CreateLayerFromTemplate(std::string_view path, std::string_view creator,
                                                   std::string_view workshopId) {
  if (!context_.scene) return {};
  const std::string* const known = Find(layerTemplatePaths_, creator);
  const std::string creatorsTemplate = known ? *known : std::string();  // scripts that a build starts may erase it
  const LayerTemplates::LayerTemplate* const chosen = templates_.Choose(path, {creator, creatorsTemplate, workshopId});
  if (!chosen) return {};

  std::string name = "__generated_layer_" + std::to_string(NextGeneratedLayerNumber()) + ":" + chosen->path;
  const std::shared_ptr<SceneNode> node = CopyNode(*chosen->node, name, NextGeneratedNodeId());
  ParentForNewLayer(creator).AppendChild(node);
  context_.nodes->RegisterNode(name, node.get());
  context_.layers->RegisterNodeSize(name, chosen->size);
  NoteGeneratedLayer(name);
  layerTemplatePaths_[name] = chosen->path;
  CopyRecords(*chosen->node, *node);
  context_.changes->MarkSceneGraphMutated("clone-layer");
  return name;
}

void RuntimeLayers::CopyRecords(const SceneNode& original, SceneNode& copy) {
  if (const std::optional<NodeCursorTarget> target = context_.cursor->NodeCursorTargetOf(original.name))
    context_.cursor->SetNodeCursorTarget(copy.name, target->hitTestable, target->solid, target->stopsPropagation);
  if (const NodeHitMask* const mask = context_.layers->HitMask(original.name))
    context_.layers->RegisterNodeHitMask(copy.name, *mask);
  if (IShaderValueUpdater* const updater = context_.scene->shaderValueUpdater.get())
    updater->CopyNodeData(&original, &copy);
  if (!copy.mesh) return;
  context_.layers->RegisterNodeAlpha(copy.name, copy.mesh->materials, UserAlphaOf(*copy.mesh));
  context_.materials->CopyMaterialConstants(original.mesh->materials, copy.mesh->materials);
  for (const std::shared_ptr<SceneMaterial>& material : copy.mesh->materials)
    context_.uniforms->AddSceneUniformMaterial(material);
}

SceneNode& RuntimeLayers::ParentForNewLayer(std::string_view creator) const {
  const SceneNode* const sibling = context_.nodes->FindNode(creator);
  SceneNode* const parent = sibling ? sibling->Parent() : nullptr;
  return parent && (going_.empty() || Stays(*parent)) ? *parent : *context_.scene->sceneGraph;
}

bool RuntimeLayers::Stays(const SceneNode& node) const {
  const SceneNode* above = &node;
  for (; above->Parent(); above = above->Parent())
    if (std::ranges::find(going_, above) != going_.end()) return false;
  return context_.scene && above == context_.scene->sceneGraph.get();
}

bool RuntimeLayers::DestroyLayer(std::string_view layer, std::vector<std::string>* removed) {
  std::vector<std::string> names{std::string(layer)};
  if (generatedLayers_.erase(names.front()) == 0) return false;
  SceneNode* const node = context_.nodes->FindNode(layer);
  if (node) std::ranges::move(LayersBelow(*node), std::back_inserter(names));

  going_.push_back(node);
  for (const std::string& name : names) EndLayer(name);
  going_.pop_back();
  if (removed) std::ranges::move(names, std::back_inserter(*removed));

  if (node && node->Parent()) {
    RetireLayer(node->Parent()->RemoveChild(node));
    context_.changes->MarkSceneGraphMutated("destroy-layer");
  }
  return true;
}

std::vector<std::string> RuntimeLayers::LayersBelow(const SceneNode& root) const {
  std::vector<std::string> names;
  if (root.Children().empty()) return names;
  const std::vector<const SceneNode*> subtree = SubtreeOf(root);
  const std::unordered_set<const SceneNode*> below(subtree.begin() + 1, subtree.end());
  for (const auto& [name, record] : context_.nodes->layers())
    if (below.contains(record.node)) names.push_back(name);
  return names;
}

void RuntimeLayers::EndLayer(const std::string& name) {
  generatedLayers_.erase(name);
  if (context_.texts->FindTextLayer(name)) {
    RetireImage(TextAtlasName(name));
    RetireImage(TextColorAtlasName(name));
  }
  context_.scripts->ForgetLayerScripts(name);
  // Effects are released by way of the node's camera, which a text doesn't use while none of them shows.
  if (const TextEffectGate* const gate = context_.textCards->FindTextEffectGate(name)) ApplyTextDrawMode(*gate, true);
  context_.clocks->ForgetAnimations(name, context_.values->RetireValuesOf(name));
  context_.registration->UnregisterNode(name);
}

void RuntimeLayers::ForgetLayer(std::string_view layer) {
  Erase(layerTemplatePaths_, layer);
  Erase(generatedLayers_, layer);
  hidden.Forget(layer);
}

void RuntimeLayers::SaveLayer(std::string_view layer, LayerRestorers& restorers) {
  SaveRecord(layerTemplatePaths_, layer, restorers);
}

}  // namespace zadaradud
