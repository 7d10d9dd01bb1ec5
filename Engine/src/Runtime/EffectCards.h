// The cards that show the results of effects follow the layers that they belong to.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "Utils/Linalg.h"

namespace zadaradud {

class DynamicValue;
class SceneImageEffectLayer;
class SceneMesh;
class SceneNode;
class SceneRuntimeContext;
struct SceneImageEffect;
struct TextLayerRenderFrame;

class EffectCards {
 public:
  using Layout = std::function<void(SceneMesh& mesh, const Matrix4d& world)>;

  explicit EffectCards(SceneRuntimeContext& context) : context_(context) {}

  // The frame matters to text layers only; others pass an empty one.
  void RegisterNodeEffectFinal(std::string layer, SceneNode* node, SceneImageEffectLayer* effectLayer,
                               const TextLayerRenderFrame& frame);
  void ApplyEffectFinalBindings();

  // A card whose vertices depend on where its node is.
  void RegisterPassthroughCard(std::shared_ptr<SceneNode> node, std::shared_ptr<SceneMesh> mesh, Layout layout,
                               const Matrix4d& world);
  void ApplyPassthroughCards(bool force);
  void RefreshPassthroughCardFraming() { ApplyPassthroughCards(true); }

  void RegisterEffectVisibility(std::shared_ptr<SceneImageEffect> effect, std::unique_ptr<DynamicValue> value);

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
