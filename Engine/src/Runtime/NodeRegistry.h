// The scene's layers by name. Every other record of a layer is kept under the same name.
#pragma once

#include <string>
#include <string_view>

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
  std::string ResolveLayerName(std::string_view name) const;      // the name itself when it is no alias

  // Called after a layer's node, anchor or size was put in place or taken away.
  void RefreshNodeTransformBindings(const std::string& layer);

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
