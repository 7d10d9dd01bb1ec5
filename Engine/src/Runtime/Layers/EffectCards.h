// The cards that show the results of effects follow the layers that they belong to.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "Runtime/Layers/LayerRestorers.h"
#include "Runtime/Layers/LayerTable.h"
#include "Runtime/Texts/TextLayerRenderFrame.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class DynamicValue;
class SceneImageEffectLayer;
class SceneMesh;
class SceneNode;
class SceneRuntimeContext;
struct LayerRecord;
struct SceneImageEffect;

// The result of a layer's effects, drawn in the layer's place.
struct EffectCardLink {
  const LayerRecord* layer = nullptr;  // of the registry
  SceneImageEffectLayer* effectLayer = nullptr;
  TextLayerRenderFrame renderFrame;  // of a text layer
};

class EffectCards {
 public:
  // Writes the vertices. The stretch is how much wider and higher the layer is than when the card was registered.
  using Layout = std::function<void(SceneMesh& mesh, const Matrix4d& world, const Vector2f& stretch)>;

  explicit EffectCards(SceneRuntimeContext& context) : context_(context) {}

  // The frame matters to text layers only; others pass an empty one.
  void RegisterNodeEffectFinal(std::string layer, SceneNode* node, SceneImageEffectLayer* effectLayer,
                               const TextLayerRenderFrame& frame);
  const EffectCardLink* EffectFinal(std::string_view layer) const { return links_.At(layer); }  // null for none
  EffectCardLink* EffectFinal(std::string_view layer) { return links_.At(layer); }
  void ApplyEffectFinalBindings();
  // The mesh that shows what the effects made of the layer; null without effects.
  SceneMesh* ResultOfEffects(std::string_view layer) const;

  // A card whose vertices depend on where its node is, and on the camera unless its mesh is static.
  void RegisterPassthroughCard(std::shared_ptr<SceneNode> node, std::shared_ptr<SceneMesh> mesh, Layout layout,
                               const Matrix4d& world);
  // The card goes on with a mesh that replaces its own and is larger by the factor.
  void ReplaceCardMesh(const SceneMesh& old, const std::shared_ptr<SceneMesh>& mesh, const Vector2f& factor);
  void ApplyPassthroughCards(bool force);
  void RefreshPassthroughCardFraming() { ApplyPassthroughCards(true); }

  // Asks for a new render graph where a layer's colour or opacity takes a step more than its effects, or no longer.
  void FollowTints() const;

  void RegisterEffectVisibility(std::shared_ptr<SceneImageEffect> effect, std::unique_ptr<DynamicValue> value);
  // What the effect's visibility follows; null for none. Who shows or hides the effect writes this.
  DynamicValue* EffectVisibilityValue(const SceneImageEffect* effect) const;

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);
  void ForgetValue(const DynamicValue* value);  // that is about to go

 private:
  struct PassthroughCard {
    std::weak_ptr<SceneNode> node;
    std::shared_ptr<SceneMesh> mesh;
    Layout layout;
    Matrix4d lastTransform;
    Vector2f stretch{1, 1};
  };

  SceneRuntimeContext& context_;
  LayerTable<EffectCardLink> links_;
  std::vector<PassthroughCard> passthroughCards_;
  Matrix4d lastView_ = Matrix4d::Identity();  // that the cards were laid out for
  std::unordered_map<const SceneImageEffect*, DynamicValue*> effectVisibility_;
};

}  // namespace zadaradud
