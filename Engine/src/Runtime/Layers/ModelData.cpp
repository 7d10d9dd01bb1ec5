#include "Runtime/Layers/ModelData.h"

#include <atomic>
#include <limits>
#include <utility>

#include "Runtime/Bindings/MaterialTint.h"
#include "Runtime/Bindings/SceneUniforms.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Layers/LayerFlags.h"
#include "Runtime/Layers/LayerNames.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/ModelData/ModelDataResource.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

std::atomic<std::uint64_t> next_model_token{1};  // of all scenes, so that none takes another's token for its own

void Tint(const SceneMesh& mesh, const Vector3f& colour, float alpha) {
  for (const std::shared_ptr<SceneMaterial>& material : mesh.materials) {
    ApplyMaterialColor(*material, colour);
    ApplyMaterialAlpha(*material, alpha);
  }
}

// Such a shape gets a blank material, which isn't drawn: the renderer would refuse the scene for an empty buffer.
bool IsEmpty(const SceneMesh::Submesh& submesh) {
  return submesh.vertexArrays.front().Size() == 0 ||
         (!submesh.indexArrays.empty() && submesh.indexArrays[0].Size() == 0);
}

}  // namespace

void ModelData::ConfigureModelData(MaterialFactory materials, LayerFactory layers) {
  materialFactory_ = std::move(materials);
  layerFactory_ = std::move(layers);
}

ModelDataResource* ModelData::FindResource(std::uint32_t token) const {
  const auto found = resources_.find(token);
  return found != resources_.end() ? found->second.get() : nullptr;
}

std::uint32_t ModelData::CreateModelData(const ModelDataUpdate& update, std::string& error) {
  if (!context_.scene || !materialFactory_) {
    error = "Model data is unavailable";
    return 0;
  }
  if (update.shapes.empty()) return 0;
  std::shared_ptr<ModelDataResource> resource = PrepareModelData(update, nullptr, materialFactory_, error);
  if (!resource) return 0;
  const std::uint64_t token = next_model_token++;
  if (token > std::numeric_limits<std::uint32_t>::max()) {
    error = "Model data token space exhausted";
    return 0;
  }
  return resources_.emplace(static_cast<std::uint32_t>(token), std::move(resource)).first->first;
}

bool ModelData::UpdateModelData(std::uint32_t token, const ModelDataUpdate& update, bool replace, std::string& error) {
  ModelDataResource* const current = FindResource(token);
  if (!current) {
    error = "Invalid model data token";
    return false;
  }
  if (!replace) {
    if (!WriteModelData(update, *current, error)) return false;
    if (update.boundsMin && update.boundsMax)
      for (const std::string& layer : current->layerNames) context_.layers->RegisterNodeBox(layer, current->Bounds());
    return true;
  }

  const std::shared_ptr<ModelDataResource> next = PrepareModelData(update, current, materialFactory_, error);
  if (!next) return false;
  next->layerNames = std::move(current->layerNames);
  next->destroyRequested = current->destroyRequested;
  resources_[token] = next;
  for (const std::string& layer : next->layerNames) InstallModelDataLayer(layer, *next);
  if (!next->layerNames.empty()) context_.changes->MarkSceneGraphMutated("model-data-replace");
  return true;
}

void ModelData::DestroyModelData(std::uint32_t token) {
  ModelDataResource* const resource = FindResource(token);
  if (!resource) return;
  resource->destroyRequested = true;
  if (resource->layerNames.empty()) resources_.erase(token);
}

std::string ModelData::CreateModelDataLayer(std::uint32_t token, const ModelDataLayerOptions& options,
                                            std::string_view creator) {
  ModelDataResource* const resource = FindResource(token);
  if (!context_.scene || !resource) return {};
  RuntimeLayers& made = *context_.runtimeLayers;
  const std::string name = "__generated_model_" + std::to_string(made.NextGeneratedLayerNumber());
  const auto node = std::make_shared<SceneNode>(name);
  node->id = made.NextGeneratedNodeId();
  node->reflectionClass = ReflectionClass::Model;
  node->excludedFromReflection = !options.reflected;
  made.ParentForNewLayer(creator).AppendChild(node);
  context_.nodes->RegisterNode(name, node.get());
  context_.names->RegisterLayerId(node->id, name);
  made.NoteGeneratedLayer(name);

  layers_[name] = {.token = token, .node = node, .options = options};
  resource->layerNames.insert(name);
  InstallModelDataLayer(name, *resource);
  context_.changes->MarkSceneGraphMutated("model-data-layer");
  return name;
}

void ModelData::InstallModelDataLayer(const std::string& name, const ModelDataResource& resource) {
  const ModelDataLayer& layer = layers_.at(name);
  const std::shared_ptr<SceneNode> node = layer.node.lock();
  if (!node) return;
  IShaderValueUpdater* const updater = context_.scene->shaderValueUpdater.get();
  const Vector2f depth = updater ? updater->NodeParallaxDepth(node.get()) : Vector2f{};
  if (node->mesh)
    for (const auto& material : node->mesh->materials) context_.uniforms->ForgetSceneUniformMaterial(material);

  const auto mesh = std::make_shared<SceneMesh>(resource.mesh->update, resource.mesh->submeshes);
  mesh->sharedRevision = resource.mesh->sharedRevision;
  std::vector<std::shared_ptr<ModelDataMaterial>> materials;
  for (const std::optional<ModelDataShape>& shape : resource.shapes) {
    if (!shape) continue;
    materials.push_back(shape->modelMaterial);
    mesh->AddMaterial(IsEmpty((*mesh->submeshes)[shape->submeshIndex])
                          ? SceneMaterial()
                          : SceneMaterial(*shape->modelMaterial->sceneMaterial));
    context_.uniforms->AddSceneUniformMaterial(mesh->materials.back());
  }
  const float alpha = context_.layers->NodeAlpha(name).value_or(1);
  Tint(*mesh, layer.color, alpha);
  node->AddMesh(mesh);
  context_.layers->RegisterNodeAlpha(name, mesh->materials, alpha);
  context_.layers->RegisterNodeBox(name, resource.Bounds());

  const ModelDataLayerOptions& options = layer.options;
  const SceneCamera* const camera = context_.scene->mainCamera;
  node->SetCamera(options.perspective || (camera && camera->projection.perspective) ? "global_perspective" : "");
  context_.cursor->SetNodeCursorTarget(name, true, options.solid, options.disablepropagation);
  context_.flags->RegisterModelFlags(name, false, options.castshadow);
  node->castShadow = options.castshadow;

  // This replaces what the updater knows of the passes. Were it to forget the node, that would fall off its bone.
  for (std::uint32_t i = 0; i < materials.size(); ++i)
    if (materials[i]->attachNode) materials[i]->attachNode(node, i);
  if (layerFactory_) layerFactory_(node, materials, options);
  if (updater) updater->SetNodeParallaxDepth(node.get(), depth.x(), depth.y());
}

void ModelData::ForgetModelDataLayer(std::string_view name) {
  const auto layer = layers_.find(name);
  if (layer == layers_.end()) return;
  ModelDataResource& resource = *resources_.at(layer->second.token);
  resource.layerNames.erase(layer->first);
  if (resource.destroyRequested && resource.layerNames.empty()) resources_.erase(layer->second.token);
  layers_.erase(layer);
}

std::optional<Vector3f> ModelData::ModelDataLayerColor(std::string_view name) const {
  const ModelDataLayer* const layer = Find(layers_, name);
  return layer ? std::optional(layer->color) : std::nullopt;
}

bool ModelData::SetModelDataLayerColor(std::string_view name, const Vector3f& colour) {
  ModelDataLayer* const layer = Find(layers_, name);
  if (!layer) return false;
  layer->color = colour;
  if (const std::shared_ptr<SceneNode> node = layer->node.lock(); node && node->mesh)
    Tint(*node->mesh, colour, context_.layers->NodeAlpha(name).value_or(1));
  return true;
}

}  // namespace zadaradud
