// The scene's layers by name. Every other record of a layer is kept under the same name.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Runtime/Layers/LayerRecord.h"
#include "Runtime/Layers/LayerRestorers.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class SceneNode;
class SceneRuntimeContext;

class NodeRegistry {
 public:
  explicit NodeRegistry(SceneRuntimeContext& context) : context_(context) {}

  void RegisterNode(std::string name, SceneNode* node);  // or gives a known name another node
  bool HasNodeNamed(std::string_view name) const;
  SceneNode* FindNode(std::string_view name) const;

  void RegisterLayerAlias(std::string alias, std::string layer);  // the first one stays
  void RemoveLayerAlias(std::string_view alias);
  const std::string* FindLayerAlias(std::string_view alias) const;  // null for none
  std::string ResolveLayerName(std::string_view name) const;        // the name itself when it is no alias

  // Null for a name that nothing was registered under.
  LayerRecord* FindLayer(std::string_view name);
  const LayerRecord* FindLayer(std::string_view name) const;
  LayerRecord& Layer(std::string name);  // made when it is missing; its node comes with RegisterNode
  StringMap<LayerRecord>& layers() { return layers_; }

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);

 private:
  SceneRuntimeContext& context_;
  StringMap<LayerRecord> layers_;
  StringMap<std::string> layerAliases_;
  StringMap<std::vector<std::string>> aliasesOfLayers_;  // the same, the other way round
};

}  // namespace zadaradud
