// The other names of a layer: what its author called it, what scripts renamed it to, and its object id.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "Utils/StringMap.h"

namespace zadaradud {

class SceneRuntimeContext;

class LayerNames {
 public:
  using InitialConfigProvider = std::function<std::string(int objectId)>;

  explicit LayerNames(SceneRuntimeContext& context) : context_(context) {}

  void DeclareLayerName(std::string layer, std::string authoredName);  // before the layers are built
  void RegisterLayerAuthoredName(std::string layer, std::string authoredName);
  std::string LayerAuthoredName(std::string_view layer) const;
  bool RenameLayer(std::string_view layer, std::string newName);
  void RefreshNameAlias(const std::string& authoredName);           // it means the first layer that bears the name
  std::string ResolveScriptLayerName(std::string_view name) const;  // what a script means by the name

  void RegisterLayerId(int id, std::string layer);
  std::string LayerNameForId(int id) const;  // empty for none

  // How a layer stood in the scene's document.
  void RequestInitialLayerConfig();
  bool InitialLayerConfigRequested() const { return initialLayerConfigRequested_; }
  void SetInitialLayerConfigProvider(InitialConfigProvider provider);
  std::string InitialLayerConfigJson(std::string_view name) const;

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);

 private:
  void SetAuthoredName(const std::string& layer, std::string authoredName);
  void RemoveAuthoredName(const std::string& layer);

  SceneRuntimeContext& context_;
  StringMap<std::string> layerAuthoredNames_;
  StringMap<StringSet> bearers_;  // the same, the other way round
  StringSet hiddenLayerNames_;    // renamed layers, which scripts no longer find by their key
  std::unordered_map<int, std::string> layerIdNames_;
  StringMap<std::vector<int>> idsOfLayers_;  // that they were given; another layer may have taken one since
  bool initialLayerConfigRequested_ = false;
  InitialConfigProvider initialLayerConfigProvider_;
};

}  // namespace zadaradud
