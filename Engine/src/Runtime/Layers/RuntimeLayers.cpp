#include "Runtime/Layers/RuntimeLayers.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/Bindings/SceneUniforms.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Layers/DrawnNodes.h"
#include "Runtime/Layers/LayerFlags.h"
#include "Runtime/Layers/LayerRegistration.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/PuppetLayers.h"
#include "Runtime/Layers/VideoTextures.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Runtime/Texts/TextCards.h"
#include "Runtime/Texts/TextLayers.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/PuppetParts.h"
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
  node->excludedFromReflection = original.excludedFromReflection;
  node->parallaxDepth = original.parallaxDepth;
  node->parallaxDepthSet = original.parallaxDepthSet;
  if (original.mesh) node->AddMesh(CopyMesh(*original.mesh));
  return node;
}

float UserAlphaOf(const std::vector<std::shared_ptr<SceneMaterial>>& fading) {
  const SceneMaterial* const material = fading.empty() ? nullptr : fading.front().get();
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

const LayerTemplates::LayerTemplate* RuntimeLayers::ChooseTemplate(std::string_view path, std::string_view creator,
                                                                   std::string_view workshopId) {
  if (!context_.scene) return nullptr;
  const std::string* const known = Find(layerTemplatePaths_, creator);
  const std::string creatorsTemplate = known ? *known : std::string();  // scripts that a build starts may erase it
  return templates_.Choose(path, {creator, creatorsTemplate, workshopId});
}

bool RuntimeLayers::TemplateCanBeCopied(std::string_view path, std::string_view creator, std::string_view workshopId) {
  const LayerTemplates::LayerTemplate* const chosen = ChooseTemplate(path, creator, workshopId);
  return chosen && CanBeCopied(*chosen->node);
}

std::string RuntimeLayers::CreateLayerFromTemplate(std::string_view path, std::string_view creator,
                                                   std::string_view workshopId, std::string_view description) {
  const LayerTemplates::LayerTemplate* const chosen = ChooseTemplate(path, creator, workshopId);
  if (!chosen) return {};

  const std::string model = chosen->path;
  const bool copy = description.empty() && CanBeCopied(*chosen->node);
  std::string name = "__generated_layer_" + std::to_string(NextGeneratedLayerNumber()) + ":" + model;
  const std::shared_ptr<SceneNode> node =
      copy ? CopyNode(*chosen->node, name, NextGeneratedNodeId()) : Build(model, description, name);
  if (!node) return {};
  ParentForNewLayer(creator).AppendChild(node);
  if (copy) {
    context_.nodes->RegisterNode(name, node.get());
    context_.layers->RegisterNodeSize(name, chosen->size);
    CopyRecords(*chosen->node, *node);
  }
  NoteGeneratedLayer(name);
  layerTemplatePaths_[name] = model;
  context_.changes->MarkSceneGraphMutated("clone-layer");
  return name;
}

// Effects need cameras and nodes of their own, a puppet its own play, and a clip its place among the layer's records.
bool RuntimeLayers::CanBeCopied(const SceneNode& original) const {
  return original.Children().empty() && original.camera.empty() && !context_.puppets->FindPuppetLayer(original.name) &&
         !context_.videos->NodeHasVideoTexture(original.name);
}

std::shared_ptr<SceneNode> RuntimeLayers::Build(const std::string& path, std::string_view description,
                                                std::string name) {
  if (!layerFactory_) return nullptr;
  const LiveValues::OfLayer owner(*context_.values, name);
  return layerFactory_(path, description, std::move(name), NextGeneratedNodeId());
}

void RuntimeLayers::CopyRecords(const SceneNode& original, SceneNode& copy) {
  if (const std::optional<NodeCursorTarget> target = context_.cursor->NodeCursorTargetOf(original.name))
    context_.cursor->SetNodeCursorTarget(copy.name, target->hitTestable, target->solid, target->stopsPropagation);
  if (const NodeHitMask* const mask = context_.layers->HitMask(original.name))
    context_.layers->RegisterNodeHitMask(copy.name, *mask);
  if (IShaderValueUpdater* const updater = context_.scene->shaderValueUpdater.get())
    updater->CopyNodeData(&original, &copy);
  if (!copy.mesh) return;
  if (const ImageLayerFlags* const flags = context_.flags->ImageFlags(original.name))
    context_.flags->RegisterImageLayerFlags(
        copy.name, nullptr, ImageLayerFlags(*flags),
        context_.scene->hdr ? copy.mesh->materials : std::vector<std::shared_ptr<SceneMaterial>>());
  const std::vector<std::shared_ptr<SceneMaterial>> fading = FadingMaterials(*copy.mesh);
  context_.layers->RegisterNodeAlpha(copy.name, fading, UserAlphaOf(fading));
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
