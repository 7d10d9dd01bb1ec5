// Ties live values to where nodes are and whether they show. A binding owns its value from the registration on, is
// applied once at once, and then in every frame in which the value or its animation moved on.
#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <string_view>

#include "Runtime/Layers/LayerRestorers.h"
#include "Runtime/Layers/LayerTable.h"

namespace zadaradud {

class DynamicValue;
class SceneNode;
class SceneRuntimeContext;
struct LayerRecord;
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

  // What the layer's binding follows; null without one. Who writes the node writes this first, or the next frame puts
  // the bound value back.
  DynamicValue* VisibilityValue(std::string_view layer) const;
  enum class Component : std::size_t { Translate = 0, Scale = 1, Rotate = 2 };
  DynamicValue* TransformValue(Component component, std::string_view layer) const;

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);

 private:
  struct NodeVisibilityBinding {
    SceneNode* node;
    DynamicValue* value;  // of the context's values
    bool scripted;        // until its script fails to start
    std::uint64_t seenVersion;
  };
  struct NodeVec3Binding {
    LayerRecord* layer;  // of the registry
    DynamicValue* value;
    bool scripted;  // until its script fails to start
    Animation animation;
    double animationFrame = std::numeric_limits<double>::quiet_NaN();  // of the last evaluation
  };

  void RegisterTransform(Component component, std::string layer, SceneNode* node, Value value, Animation animation);
  static void ApplyVec3Binding(Component component, NodeVec3Binding& binding);

  SceneRuntimeContext& context_;
  LayerTable<NodeVisibilityBinding> visibility_;
  std::array<LayerTable<NodeVec3Binding>, 3> transforms_;  // by component
};

}  // namespace zadaradud
