#include "Runtime/Layers/LayerNames.h"

#include <utility>

#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"

namespace zadaradud {

void LayerNames::DeclareLayerName(std::string layer, std::string authoredName) {
  if (layer.empty() || layer == authoredName) return;
  if (!authoredName.empty()) context_.nodes->RegisterLayerAlias(authoredName, layer);
  SetAuthoredName(layer, std::move(authoredName));
}

void LayerNames::SetAuthoredName(const std::string& layer, std::string authoredName) {
  RemoveAuthoredName(layer);
  bearers_[authoredName].insert(layer);
  layerAuthoredNames_.emplace(layer, std::move(authoredName));
}

void LayerNames::RemoveAuthoredName(const std::string& layer) {
  const auto entry = layerAuthoredNames_.extract(layer);
  if (!entry) return;
  StringSet& bearers = bearers_[entry.mapped()];
  bearers.erase(layer);
  if (bearers.empty()) bearers_.erase(entry.mapped());
}

void LayerNames::RegisterLayerAuthoredName(std::string layer, std::string authoredName) {
  if (context_.nodes->HasNodeNamed(layer)) SetAuthoredName(layer, std::move(authoredName));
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
  SetAuthoredName(key, newName);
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
  StringSet candidates;
  if (const StringSet* const bearers = Find(bearers_, authoredName))
    if (const std::string* const first = context_.order->FirstLayerOf(*bearers)) candidates.insert(*first);
  if (!layerAuthoredNames_.contains(authoredName)) candidates.insert(authoredName);  // a layer that has only its key
  if (const std::string* const first = context_.order->FirstLayerOf(candidates))
    context_.nodes->RegisterLayerAlias(authoredName, *first);
}

std::string LayerNames::ResolveScriptLayerName(std::string_view name) const {
  const bool hidden = hiddenLayerNames_.contains(name);
  if (!hidden && context_.nodes->HasNodeNamed(name)) return std::string(name);
  if (const std::string* layer = context_.nodes->FindLayerAlias(name)) return *layer;
  return hidden ? std::string() : std::string(name);
}

void LayerNames::RegisterLayerId(int id, std::string layer) {
  if (id == 0 || !context_.nodes->HasNodeNamed(layer)) return;
  idsOfLayers_[layer].push_back(id);
  layerIdNames_[id] = std::move(layer);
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
  const std::string name(layer);
  RemoveAuthoredName(name);
  hiddenLayerNames_.erase(name);
  const auto ids = idsOfLayers_.extract(name);
  if (!ids) return;
  for (const int id : ids.mapped())
    if (const auto named = layerIdNames_.find(id); named != layerIdNames_.end() && named->second == name)
      layerIdNames_.erase(named);
}

}  // namespace zadaradud
