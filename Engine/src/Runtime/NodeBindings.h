// Ties live values to where nodes are and whether they show. A binding owns its value from the registration on, is
// applied once at once, and then in every frame in which the value or its animation moved on.
#pragma once

#include <memory>
#include <string>

namespace zadaradud {

class DynamicValue;
class SceneNode;
class SceneRuntimeContext;
struct NodeVec3Animation;

class NodeBindings {
 public:
  using Value = std::unique_ptr<DynamicValue>;
  using Animation = std::shared_ptr<const NodeVec3Animation>;  // may be null

  explicit NodeBindings(SceneRuntimeContext& context) : context_(context) {}

  void RegisterNodeVisibility(std::string layer, SceneNode* node, Value value);
  void RegisterNodeTranslate(std::string layer, SceneNode* node, Value value, Animation animation);
  void RegisterNodeScale(std::string layer, SceneNode* node, Value value, Animation animation);
  void RegisterNodeRotation(std::string layer, SceneNode* node, Value value, Animation animation);

  void ApplyNodeVisibilityBindings();
  void ApplyNodeTransformBindings();
  bool HasScriptedValue() const;  // which may move its node in any frame

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
