#include "Runtime/Bindings/NodeBindings.h"

#include <algorithm>
#include <cstddef>

#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptedDynamicValue.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Settings/NodeVec3Animation.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

void NodeBindings::RegisterNodeVisibility(std::string layer, SceneNode* node, Value value) {
  if (!node || layer.empty() || !value) return;
  context_.nodes->RegisterNode(layer, node);
  node->visible = value->getBool();
  DynamicValue* const bound = context_.values->Own(std::move(value));
  visibility_.Set(std::move(layer), {node, bound, IsScripted(*bound), bound->version()});
}

void NodeBindings::RegisterNodeTranslate(std::string layer, SceneNode* node, Value value, Animation animation) {
  RegisterTransform(Component::Translate, std::move(layer), node, std::move(value), std::move(animation));
}
void NodeBindings::RegisterNodeScale(std::string layer, SceneNode* node, Value value, Animation animation) {
  RegisterTransform(Component::Scale, std::move(layer), node, std::move(value), std::move(animation));
}
void NodeBindings::RegisterNodeRotation(std::string layer, SceneNode* node, Value value, Animation animation) {
  RegisterTransform(Component::Rotate, std::move(layer), node, std::move(value), std::move(animation));
}

void NodeBindings::RegisterTransform(Component component, std::string layer, SceneNode* node, Value value,
                                     Animation animation) {
  if (!node || layer.empty() || !value) return;
  context_.nodes->RegisterNode(layer, node);
  DynamicValue* const bound = context_.values->Own(std::move(value));
  NodeVec3Binding binding{context_.nodes->FindLayer(layer), bound, IsScripted(*bound), std::move(animation)};
  LayerTable<NodeVec3Binding>& table = transforms_[static_cast<std::size_t>(component)];
  // At once, so that a script which runs after this one can follow the layer without trailing behind it.
  if (binding.scripted)
    bound->listen([component, &table, layer, place = std::size_t{0}](const DynamicValue& value) mutable {
      // Layers that go make others move up.
      if (place >= table.all.size() || table.all[place].value != &value) {
        const NodeVec3Binding* const moved = table.At(layer);
        if (!moved || moved->value != &value) return;
        place = static_cast<std::size_t>(moved - table.all.data());
      }
      ApplyVec3Binding(component, table.all[place]);
    });
  ApplyVec3Binding(component, table.Set(std::move(layer), std::move(binding)));
}

void NodeBindings::ApplyNodeVisibilityBindings() {
  bool changed = false, shown = false;
  for (NodeVisibilityBinding& binding : visibility_.all) {
    if (binding.value->version() == binding.seenVersion) continue;
    binding.seenVersion = binding.value->version();
    const bool visible = binding.value->getBool();
    if (visible == binding.node->visible) continue;
    binding.node->visible = visible;
    context_.changes->InvalidateVolumetricVisibility(binding.node);
    changed = true;
    shown |= visible;
  }
  if (shown) context_.changes->RequestShownLayerGraph();
  if (changed) context_.changes->InvalidateShadowVisibility();
}

void NodeBindings::ApplyNodeTransformBindings() {
  for (const Component component : {Component::Scale, Component::Rotate, Component::Translate})
    for (NodeVec3Binding& binding : transforms_[static_cast<std::size_t>(component)].all)
      ApplyVec3Binding(component, binding);
}

void NodeBindings::ApplyVec3Binding(Component component, NodeVec3Binding& binding) {
  if (binding.animation && binding.animation->clock && binding.animation->clock->frame != binding.animationFrame) {
    binding.animationFrame = binding.animation->clock->frame;
    binding.value->update(binding.animation->Value());
  }

  LayerRecord& layer = *binding.layer;
  if (!layer.node) return;
  const Vector3f value = binding.value->getVec3();
  // Without a change of its own, the place follows the anchor all the same: another binding may have turned the layer.
  const auto writeAnchor = [&](Vector3f& field) {
    if (field == value) return;
    field = value;
    layer.alignment.dirty = true;
  };
  switch (component) {
    case Component::Translate:
      writeAnchor(layer.alignment.authoredOrigin);
      break;
    case Component::Scale:
      writeAnchor(layer.alignment.scale);
      layer.node->SetScale(value);
      break;
    case Component::Rotate:
      layer.node->SetRotation(value);
      break;
  }
  ApplyAnchoredTransform(layer);
}

bool NodeBindings::HasScriptedValue() const {
  const auto any = [](const auto& bindings) {
    return std::ranges::any_of(bindings.all,
                               [](const auto& binding) { return binding.scripted && IsScripted(*binding.value); });
  };
  return any(visibility_) || std::ranges::any_of(transforms_, any);
}

DynamicValue* NodeBindings::VisibilityValue(std::string_view layer) const {
  const NodeVisibilityBinding* binding = visibility_.At(layer);
  return binding ? binding->value : nullptr;
}

DynamicValue* NodeBindings::TransformValue(Component component, std::string_view layer) const {
  const NodeVec3Binding* binding = transforms_[static_cast<std::size_t>(component)].At(layer);
  return binding ? binding->value : nullptr;
}

void NodeBindings::ForgetLayer(std::string_view layer) {
  visibility_.Erase(layer);
  for (LayerTable<NodeVec3Binding>& table : transforms_) table.Erase(layer);
}

void NodeBindings::SaveLayer(std::string_view layer, LayerRestorers& restorers) {
  const std::string name(layer);
  if (const NodeVisibilityBinding* binding = visibility_.At(layer))
    restorers.push_back([this, name, saved = *binding] { visibility_.Set(name, saved); });
  for (LayerTable<NodeVec3Binding>& table : transforms_)
    if (const NodeVec3Binding* binding = table.At(layer))
      restorers.push_back(
          [this, &table, name, saved = *binding] { table.Set(name, saved).layer = &context_.nodes->Layer(name); });
}

}  // namespace zadaradud
