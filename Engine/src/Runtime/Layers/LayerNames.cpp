#include "Runtime/Layers/LayerNames.h"

#include <utility>

#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"

namespace zadaradud {

void LayerNames::DeclareLayerName(std::string layer, std::string authoredName) {
  if (layer.empty() || layer == authoredName) return;
  if (!authoredName.empty()) context_.nodes->RegisterLayerAlias(authoredName, layer);
  layerAuthoredNames_[std::move(layer)] = std::move(authoredName);
}

void LayerNames::RegisterLayerAuthoredName(std::string layer, std::string authoredName) {
  if (context_.nodes->HasNodeNamed(layer)) layerAuthoredNames_[std::move(layer)] = std::move(authoredName);
}

std::string LayerNames::LayerAuthoredName(std::string_view layer) const {
  const std::string* authoredName = Find(layerAuthoredNames_, layer);
  return authoredName ? *authoredName : std::string(layer);
}

bool LayerNames::RenameLayer(std::string_view layer, std::string newName) {
  if (!context_.nodes->HasNodeNamed(layer)) return false;
  const std::string oldName = LayerAuthoredName(layer);
  if (oldName == newName) return true;

  const std::string key(layer);
  layerAuthoredNames_[key] = newName;
  if (newName == key)
    hiddenLayerNames_.erase(key);
  else
    hiddenLayerNames_.insert(key);
  RefreshNameAlias(oldName);
  RefreshNameAlias(newName);
  return true;
}

void LayerNames::RefreshNameAlias(const std::string& authoredName) {
  if (authoredName.empty()) return;
  context_.nodes->RemoveLayerAlias(authoredName);
  for (const std::string& layer : context_.order->AllLayers()) {
    const std::string* own = Find(layerAuthoredNames_, layer);
    if ((own ? *own : layer) == authoredName) return context_.nodes->RegisterLayerAlias(authoredName, layer);
  }
}

std::string LayerNames::ResolveScriptLayerName(std::string_view name) const {
  const bool hidden = hiddenLayerNames_.contains(name);
  if (!hidden && context_.nodes->HasNodeNamed(name)) return std::string(name);
  if (const std::string* layer = context_.nodes->FindLayerAlias(name)) return *layer;
  return hidden ? std::string() : std::string(name);
}

void LayerNames::RegisterLayerId(int id, std::string layer) {
  if (id != 0 && context_.nodes->HasNodeNamed(layer)) layerIdNames_[id] = std::move(layer);
}

std::string LayerNames::LayerNameForId(int id) const {
  const auto found = layerIdNames_.find(id);
  return found != layerIdNames_.end() && context_.nodes->HasNodeNamed(found->second) ? found->second : std::string();
}

void LayerNames::RequestInitialLayerConfig() { initialLayerConfigRequested_ = true; }

void LayerNames::SetInitialLayerConfigProvider(InitialConfigProvider provider) {
  initialLayerConfigProvider_ = std::move(provider);
}

std::string LayerNames::InitialLayerConfigJson(std::string_view name) const {
  if (!initialLayerConfigProvider_) return {};
  const std::string layer = context_.nodes->ResolveLayerName(name);
  for (const auto& [id, named] : layerIdNames_)
    if (named == layer) return initialLayerConfigProvider_(id);
  return {};
}

void LayerNames::ForgetLayer(std::string_view layer) {
  Erase(layerAuthoredNames_, layer);
  Erase(hiddenLayerNames_, layer);
  std::erase_if(layerIdNames_, [&](const auto& id) { return id.second == layer; });
}

}  // namespace zadaradud
