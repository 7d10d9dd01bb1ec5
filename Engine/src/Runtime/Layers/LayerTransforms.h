// Where a layer is, how large, in which colour and whether it shows: what scripts read and write by the layer's name.
// A setter writes through the layer's live value, so that the next frame keeps what the script wrote. Getters of a
// missing layer give a neutral value, setters false.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Layers/LayerRestorers.h"
#include "Scene/LineOfSight.h"
#include "Utils/Linalg.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class DynamicValue;
class SceneRuntimeContext;
enum class TextScreenAnchor : std::int32_t;
struct SceneMaterial;

class LayerTransforms {
 public:
  explicit LayerTransforms(SceneRuntimeContext& context) : context_(context) {}

  Vector3f NodeTranslate(std::string_view name) const;
  Vector3f NodeScale(std::string_view name) const;
  Vector3f NodeRotation(std::string_view name) const;  // radians
  bool SetNodeTranslate(std::string_view name, const Vector3f& value);
  bool SetNodeScale(std::string_view name, const Vector3f& value);
  bool SetNodeRotation(std::string_view name, const Vector3f& value);
  bool RotateNodeObjectSpace(std::string_view name, const Vector3f& angles);
  Matrix4d NodeTransformMatrix(std::string_view name) const;

  // The point of the layer that its origin stands for, or of the screen.
  std::string NodeAlignment(std::string_view name) const;               // empty unless somebody has named one
  bool SetNodeAlignment(std::string_view name, std::string alignment);  // the layer stays where it is
  bool SetNodeAnchorAlignment(std::string_view name, std::string alignment, const Vector3f& anchor);
  bool SetNodeScreenAnchor(std::string_view name, TextScreenAnchor anchor);

  void RegisterNodeSize(std::string name, const Vector2f& size);
  void RegisterNodeBox(const std::string& name, const Box& box);  // of a model
  Vector2f NodeSize(std::string_view name) const;
  bool SetNodeSize(std::string_view name, const Vector2f& size);  // stretches the layer's mesh
  Vector2f NodeBoxCentre(std::string_view name) const;
  void RegisterNodeHitMask(std::string name, NodeHitMask mask);
  const NodeHitMask* HitMask(std::string_view name) const;  // null for none

  Vector3f NodeColor(std::string_view name) const;
  bool SetNodeColor(std::string_view name, const Vector3f& colour);
  // The materials follow the layer's alpha, which follows the value, if there is one.
  void RegisterNodeAlpha(std::string name, std::vector<std::shared_ptr<SceneMaterial>> materials, float alpha,
                         std::unique_ptr<DynamicValue> value = nullptr);
  void SetFollowsNodeAlpha(std::string_view name, const std::shared_ptr<SceneMaterial>& material, bool follows);
  std::optional<float> NodeAlpha(std::string_view name) const;
  bool SetNodeAlpha(std::string_view name, float alpha);

  bool NodeVisible(std::string_view name) const;
  bool SetNodeVisible(std::string_view name, bool visible);
  std::string NodeParentName(std::string_view name) const;
  Vector2f NodeParallaxDepth(std::string_view name) const;
  bool SetNodeParallaxDepth(std::string_view name, const Vector2f& depth);

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);

 private:
  struct NodeAlphaBinding {
    void Apply(float newAlpha);

    std::vector<std::shared_ptr<SceneMaterial>> materials;
    float alpha;
    DynamicValue* value;  // of the context's values; may be null
  };

  SceneRuntimeContext& context_;
  StringMap<std::shared_ptr<NodeAlphaBinding>> nodeAlphaBindings_;
  StringMap<NodeHitMask> nodeHitMasks_;
};

}  // namespace zadaradud
