// What layers are registered with, and what places them.
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"

namespace zadaradud {

void LayerTransforms::ApplyAnchoredTransform(const std::string& name) {
  if (LayerRecord* layer = context_.nodes->FindLayer(name)) zadaradud::ApplyAnchoredTransform(*layer);
}

void LayerTransforms::RegisterNodeSize(std::string name, const Vector2f& size) {
  if (name.empty()) return;
  LayerRecord& layer = context_.nodes->Layer(std::move(name));
  if (layer.size == size) return;
  layer.size = size;
  layer.alignment.dirty = true;
  zadaradud::ApplyAnchoredTransform(layer);
}

Vector2f LayerTransforms::NodeSize(std::string_view name) const {
  const LayerRecord* layer = context_.nodes->FindLayer(name);
  return layer ? layer->size.value_or(Vector2f{}) : Vector2f{};
}

void LayerTransforms::RegisterNodeAlpha(std::string name, std::vector<std::shared_ptr<SceneMaterial>> materials,
                                        float alpha) {
  if (!name.empty() && !materials.empty()) nodeAlphaBindings_[std::move(name)] = {std::move(materials), alpha};
}

void LayerTransforms::RegisterNodeAlpha(std::string name, std::shared_ptr<SceneMaterial> material, float alpha) {
  if (material) RegisterNodeAlpha(std::move(name), std::vector{std::move(material)}, alpha);
}

}  // namespace zadaradud
