#include "Runtime/Layers/NodeRegistry.h"

#include <utility>

#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

void NodeRegistry::RegisterNode(std::string name, SceneNode* node) {
  if (!node || name.empty()) return;
  LayerRecord& layer = Layer(name);
  if (layer.node == node) return;

  const bool known = layer.node != nullptr;
  layer.node = node;
  layer.alignment = {.authoredOrigin = node->Translate(), .scale = node->Scale(), .referenceScale = node->Scale()};
  if (!known) context_.order->AppendLayer(std::move(name));
}

bool NodeRegistry::HasNodeNamed(std::string_view name) const { return FindNode(name) != nullptr; }

SceneNode* NodeRegistry::FindNode(std::string_view name) const {
  const LayerRecord* layer = FindLayer(name);
  return layer ? layer->node : nullptr;
}

void NodeRegistry::RegisterLayerAlias(std::string alias, std::string layer) {
  if (layerAliases_.try_emplace(alias, layer).second) aliasesOfLayers_[std::move(layer)].push_back(std::move(alias));
}

void NodeRegistry::RemoveLayerAlias(std::string_view alias) {
  const auto found = layerAliases_.find(alias);
  if (found == layerAliases_.end()) return;
  std::erase(aliasesOfLayers_[found->second], found->first);
  layerAliases_.erase(found);
}

const std::string* NodeRegistry::FindLayerAlias(std::string_view alias) const { return Find(layerAliases_, alias); }

std::string NodeRegistry::ResolveLayerName(std::string_view name) const {
  const std::string* layer = HasNodeNamed(name) ? nullptr : FindLayerAlias(name);
  return layer ? *layer : std::string(name);
}

LayerRecord* NodeRegistry::FindLayer(std::string_view name) { return Find(layers_, name); }
const LayerRecord* NodeRegistry::FindLayer(std::string_view name) const { return Find(layers_, name); }
LayerRecord& NodeRegistry::Layer(std::string name) { return layers_[std::move(name)]; }

void NodeRegistry::ForgetLayer(std::string_view layer) {
  Erase(layers_, layer);
  if (const auto aliases = aliasesOfLayers_.extract(std::string(layer)))
    for (const std::string& alias : aliases.mapped()) layerAliases_.erase(alias);
}

void NodeRegistry::SaveLayer(std::string_view layer, LayerRestorers& restorers) {
  SaveRecord(layers_, layer, restorers);
}

}  // namespace zadaradud
