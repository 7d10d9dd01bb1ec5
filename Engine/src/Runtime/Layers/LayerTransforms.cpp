#include "Runtime/Layers/LayerTransforms.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/Bindings/MaterialTint.h"
#include "Runtime/Bindings/NodeBindings.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Events/HostInput.h"
#include "Runtime/Layers/EffectCards.h"
#include "Runtime/Layers/FitPictures.h"
#include "Runtime/Layers/LayerFlags.h"
#include "Runtime/Layers/ModelData.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/Layers/StretchMesh.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Texts/TextCards.h"
#include "Runtime/Texts/TextLayers.h"
#include "Runtime/Texts/TextScreenAnchor.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/PuppetParts.h"
#include "Scene/Scene.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

namespace {

using Component = NodeBindings::Component;

// Null unless a node stands behind the record.
LayerRecord* Registered(LayerRecord* layer) { return layer && layer->node ? layer : nullptr; }

bool IsCentred(const NodeAlignmentBinding& alignment) { return AnchorDirection(alignment.anchorText) == Vector2f{}; }

Matrix4d Turned(const Vector3f& angles) { return SceneNode::LocalTransOf({}, {1, 1, 1}, angles); }

Vector3f AnglesOf(const Matrix4d& turn) {
  const double slope = turn(2, 0);
  const double y = std::asin(-std::clamp(slope, -1.0, 1.0));
  // Looking straight up or down, x and z turn about the same axis.
  const bool locked = !(std::abs(slope) < 0.999999999);
  const double x = locked ? std::atan2(-turn(1, 2), turn(1, 1)) : std::atan2(turn(2, 1), turn(2, 2));
  const double z = locked ? 0 : std::atan2(turn(1, 0), turn(0, 0));
  return Vector3d{x, y, z}.Cast<float>();
}

// A half transparent puppet is drawn in other steps.
void NoteFading(SceneChanges& changes, const std::vector<std::shared_ptr<SceneMaterial>>& materials, float before,
                float now) {
  const auto showsParts = [](const auto& material) { return ShowsPuppetParts(material.get()); };
  if ((before < 1) != (now < 1) && std::ranges::any_of(materials, showsParts))
    changes.MarkSceneGraphMutated("fading-puppet");
}

}  // namespace

Vector3f LayerTransforms::NodeTranslate(std::string_view name) const {
  const LayerRecord* const layer = Registered(context_.nodes->FindLayer(name));
  if (!layer) return {};
  return IsCentred(layer->alignment) ? layer->node->Translate() : layer->alignment.authoredOrigin;
}

Vector3f LayerTransforms::NodeScale(std::string_view name) const {
  const SceneNode* const node = context_.nodes->FindNode(name);
  return node ? node->Scale() : Vector3f{};
}

Vector3f LayerTransforms::NodeRotation(std::string_view name) const {
  const SceneNode* const node = context_.nodes->FindNode(name);
  return node ? node->Rotation() : Vector3f{};
}

bool LayerTransforms::SetNodeTranslate(std::string_view name, const Vector3f& value) {
  if (DynamicValue* const bound = context_.nodeBindings->TransformValue(Component::Translate, name))
    bound->update(value);
  LayerRecord* const layer = Registered(context_.nodes->FindLayer(name));
  if (!layer) return false;
  layer->alignment.authoredOrigin = value;
  layer->alignment.dirty = true;
  ApplyAnchoredTransform(*layer);
  return true;
}

bool LayerTransforms::SetNodeScale(std::string_view name, const Vector3f& value) {
  if (DynamicValue* const bound = context_.nodeBindings->TransformValue(Component::Scale, name)) bound->update(value);
  LayerRecord* const layer = Registered(context_.nodes->FindLayer(name));
  if (!layer) return false;
  layer->alignment.scale = value;
  layer->alignment.dirty = true;
  layer->node->SetScale(value);
  ApplyAnchoredTransform(*layer);
  return true;
}

bool LayerTransforms::SetNodeRotation(std::string_view name, const Vector3f& value) {
  if (DynamicValue* const bound = context_.nodeBindings->TransformValue(Component::Rotate, name)) bound->update(value);
  LayerRecord* const layer = Registered(context_.nodes->FindLayer(name));
  if (!layer) return false;
  layer->node->SetRotation(value);
  ApplyAnchoredTransform(*layer);
  return true;
}

bool LayerTransforms::RotateNodeObjectSpace(std::string_view name, const Vector3f& angles) {
  const SceneNode* const node = context_.nodes->FindNode(name);
  if (!node || !linalg::AllFinite(angles)) return false;
  return SetNodeRotation(name, AnglesOf(Turned(node->Rotation()) * Turned(angles)));
}

Matrix4d LayerTransforms::NodeTransformMatrix(std::string_view name) const {
  const SceneNode* const node = context_.nodes->FindNode(name);
  return node ? node->WorldTrans() : Matrix4d::Identity();
}

std::string LayerTransforms::NodeAlignment(std::string_view name) const {
  const LayerRecord* const layer = context_.nodes->FindLayer(name);
  return layer ? layer->alignment.anchorText : std::string();
}

bool LayerTransforms::SetNodeAlignment(std::string_view name, std::string text) {
  LayerRecord* const layer = Registered(context_.nodes->FindLayer(name));
  if (!layer || context_.texts->FindTextLayer(name)) return false;
  NodeAlignmentBinding& alignment = layer->alignment;
  if (IsCentred(alignment)) {
    // The layer stays where it is. From now on a change of its scale keeps the named corner in place.
    alignment.authoredOrigin = layer->node->Translate();
    alignment.scale = alignment.referenceScale = layer->node->Scale();
    alignment.originIsAnchor = false;
  }
  alignment.anchorText = std::move(text);
  alignment.dirty = true;
  ApplyAnchoredTransform(*layer);
  return true;
}

bool LayerTransforms::SetNodeAnchorAlignment(std::string_view name, std::string text, const Vector3f& anchor) {
  LayerRecord* const layer = Registered(context_.nodes->FindLayer(name));
  if (!layer) return false;
  NodeAlignmentBinding& alignment = layer->alignment;
  alignment.anchorText = std::move(text);
  alignment.authoredOrigin = anchor;
  alignment.scale = alignment.referenceScale = layer->node->Scale();
  alignment.originIsAnchor = true;
  alignment.dirty = true;
  ApplyAnchoredTransform(*layer);
  return true;
}

bool LayerTransforms::SetNodeScreenAnchor(std::string_view name, TextScreenAnchor anchor) {
  LayerRecord* const layer = Registered(context_.nodes->FindLayer(name));
  if (!layer) return false;
  layer->alignment.screenAnchor = anchor;
  context_.input->ApplyScreenAnchor(name);
  return true;
}

void LayerTransforms::RegisterNodeSize(std::string name, const Vector2f& size) {
  if (name.empty()) return;
  LayerRecord& layer = context_.nodes->Layer(std::move(name));
  if (layer.size == size) return;
  layer.size = size;
  layer.alignment.dirty = true;
  ApplyAnchoredTransform(layer);
}

void LayerTransforms::RegisterNodeBox(const std::string& name, const Box& box) {
  const Vector3f size = (box.high - box.low).Cast<float>();
  RegisterNodeSize(name, {size.x(), size.y()});
  if (!name.empty()) context_.nodes->Layer(name).box = box;
}

Vector2f LayerTransforms::NodeSize(std::string_view name) const {
  const LayerRecord* const layer = context_.nodes->FindLayer(name);
  return layer ? layer->size.value_or(Vector2f{}) : Vector2f{};
}

bool LayerTransforms::SetNodeSize(std::string_view name, const Vector2f& size) {
  LayerRecord* const layer = Registered(context_.nodes->FindLayer(name));
  const auto isSize = [](const Vector2f& s) { return linalg::AllFinite(s) && s.x() > 0 && s.y() > 0; };
  if (!layer || context_.texts->FindTextLayer(name) || !isSize(size) || !layer->size || !isSize(*layer->size))
    return false;
  const Vector2f change = size - *layer->size;
  if (std::abs(change.x()) <= 0.001f && std::abs(change.y()) <= 0.001f) return true;

  const std::shared_ptr<SceneMesh> old = layer->node->mesh;
  if (!old || old->update == MeshUpdate::Dynamic || old->submeshes->empty()) return false;
  const Vector2f factor{size.x() / layer->size->x(), size.y() / layer->size->y()};
  const bool showsBackground = context_.flags->ShowsBackground(name);
  if (showsBackground && layer->node->Absolute()) return false;  // it covers the canvas, whatever its file says
  SceneMesh* const result = showsBackground ? nullptr : context_.cards->ResultOfEffects(name);
  const std::shared_ptr<SceneMesh> stretched = StretchMesh(result ? *result : *old, factor);
  if (!stretched) return false;
  if (result) {
    result->submeshes = stretched->submeshes;  // the layer's own mesh only fills the target of its effects
  } else {
    layer->node->AddMesh(stretched);
    context_.cards->ReplaceCardMesh(*old, stretched, factor);
  }
  FitImageLayer(context_, name, *layer->node, size, factor);
  if (EffectCardLink* const link = context_.cards->EffectFinal(name)) {
    Vector2f& covered = link->effectLayer->area.size;
    covered = {covered.x() * factor.x(), covered.y() * factor.y()};
  }
  if (layer->box) {
    for (Vector3d* const corner : {&layer->box->low, &layer->box->high})
      *corner = {corner->x() * factor.x(), corner->y() * factor.y(), corner->z()};
  }
  if (stretched->update == MeshUpdate::Static) context_.changes->MarkSceneGraphMutated("stretch-mesh");
  RegisterNodeSize(std::string(name), size);
  return true;
}

Vector2f LayerTransforms::NodeBoxCentre(std::string_view name) const {
  const LayerRecord* const layer = context_.nodes->FindLayer(name);
  if (layer && layer->box) {
    const Vector3f centre = ((layer->box->low + layer->box->high) * 0.5).Cast<float>();
    return {centre.x(), centre.y()};
  }
  return context_.texts->TextLayerCentre(name).value_or(Vector2f{});
}

void LayerTransforms::RegisterNodeHitMask(std::string name, NodeHitMask mask) {
  if (name.empty() || mask.width == 0 || mask.height == 0) return;
  if (mask.cells.size() != std::size_t{mask.width} * mask.height) return;
  nodeHitMasks_[std::move(name)] = std::move(mask);
}

const NodeHitMask* LayerTransforms::HitMask(std::string_view name) const { return Find(nodeHitMasks_, name); }

Vector3f LayerTransforms::NodeColor(std::string_view name) const {
  if (const std::optional<Vector3f> colour = context_.modelData->ModelDataLayerColor(name)) return *colour;
  // A text's first material is that of its background.
  if (const TextEffectGate* const text = context_.textCards->FindTextEffectGate(name))
    return text->glyphMaterials[0]->tint;
  const SceneNode* const node = context_.nodes->FindNode(name);
  const std::shared_ptr<SceneMaterial> material = node && node->mesh ? node->mesh->FirstMaterial() : nullptr;
  if (!material) return {1, 1, 1};
  const auto colour = material->constants.find("g_Color");
  if (colour == material->constants.end() || colour->second.size() < 3) return {1, 1, 1};
  return {colour->second[0], colour->second[1], colour->second[2]};
}

bool LayerTransforms::SetNodeColor(std::string_view name, const Vector3f& colour) {
  if (context_.modelData->SetModelDataLayerColor(name, colour)) return true;
  if (DynamicValue* const bound = context_.materials->LayerColorValue(name)) bound->update(colour);
  if (const TextEffectGate* const text = context_.textCards->FindTextEffectGate(name)) {
    for (const std::shared_ptr<SceneMaterial>& glyphs : text->glyphMaterials) ApplyMaterialColor(*glyphs, colour);
    return true;
  }
  const SceneNode* const node = context_.nodes->FindNode(name);
  const std::shared_ptr<SceneMaterial> material = node && node->mesh ? node->mesh->FirstMaterial() : nullptr;
  if (!material) return false;
  ApplyMaterialColor(*material, colour);
  return true;
}

void LayerTransforms::NodeAlphaBinding::Apply(float newAlpha) {
  alpha = newAlpha;
  for (const std::shared_ptr<SceneMaterial>& material : materials)
    if (material) ApplyMaterialAlpha(*material, alpha);
}

void LayerTransforms::RegisterNodeAlpha(std::string name, std::vector<std::shared_ptr<SceneMaterial>> materials,
                                        float alpha, std::unique_ptr<DynamicValue> value) {
  if (name.empty() || materials.empty()) return;
  const auto binding = std::make_shared<NodeAlphaBinding>(std::move(materials), alpha, value.get());
  nodeAlphaBindings_[std::move(name)] = binding;
  context_.values->RegisterDynamicValueListener(
      std::move(value),
      [this, binding](const DynamicValue& now) {
        const float before = binding->alpha;
        binding->Apply(now.getFloat());
        NoteFading(*context_.changes, binding->materials, before, binding->alpha);
      },
      true);
}

void LayerTransforms::SetFollowsNodeAlpha(std::string_view name, const std::shared_ptr<SceneMaterial>& material,
                                          bool follows) {
  const auto* const binding = Find(nodeAlphaBindings_, name);
  if (!binding) return;
  std::erase((*binding)->materials, material);
  if (!follows) return;
  (*binding)->materials.push_back(material);
  ApplyMaterialAlpha(*material, (*binding)->alpha);
}

std::optional<float> LayerTransforms::NodeAlpha(std::string_view name) const {
  const auto* const binding = Find(nodeAlphaBindings_, name);
  return binding ? std::optional((*binding)->alpha) : std::nullopt;
}

bool LayerTransforms::SetNodeAlpha(std::string_view name, float alpha) {
  const auto* const binding = Find(nodeAlphaBindings_, name);
  if (!binding) return false;
  if (DynamicValue* const value = (*binding)->value) {
    value->update(alpha);
  } else if (const float before = (*binding)->alpha; before != alpha) {
    (*binding)->Apply(alpha);
    NoteFading(*context_.changes, (*binding)->materials, before, alpha);
  }
  return true;
}

bool LayerTransforms::NodeVisible(std::string_view name) const {
  const SceneNode* const node = context_.nodes->FindNode(name);
  return node && node->visible;
}

bool LayerTransforms::SetNodeVisible(std::string_view name, bool visible) {
  if (DynamicValue* const bound = context_.nodeBindings->VisibilityValue(name)) bound->update(visible);
  SceneNode* const node = context_.nodes->FindNode(name);
  if (!node) return false;
  node->omitWhileHidden = false;
  if (std::exchange(node->visible, visible) == visible) return true;
  if (visible) context_.changes->RequestShownLayerGraph();
  context_.changes->InvalidateVolumetricVisibility(node);
  context_.changes->InvalidateShadowVisibility();
  return true;
}

std::string LayerTransforms::NodeParentName(std::string_view name) const {
  const SceneNode* const node = context_.nodes->FindNode(name);
  const SceneNode* const parent = node ? node->Parent() : nullptr;
  if (!parent) return {};
  if (context_.nodes->FindNode(parent->name) == parent) return parent->name;
  for (const auto& [other, layer] : context_.nodes->layers())
    if (layer.node == parent) return other;
  return {};
}

Vector2f LayerTransforms::NodeParallaxDepth(std::string_view name) const {
  const SceneNode* const node = context_.nodes->FindNode(name);
  if (!node || !context_.scene || !context_.scene->shaderValueUpdater) return {};
  return context_.scene->shaderValueUpdater->NodeParallaxDepth(node);
}

bool LayerTransforms::SetNodeParallaxDepth(std::string_view name, const Vector2f& depth) {
  SceneNode* const node = context_.nodes->FindNode(name);
  if (!node || !context_.scene || !context_.scene->shaderValueUpdater || !linalg::AllFinite(depth)) return false;
  if (context_.scene->shaderValueUpdater->SetNodeParallaxDepth(node, depth.x(), depth.y()))
    context_.changes->MarkSceneGraphMutated("parallax-depth");
  return true;
}

void LayerTransforms::ForgetLayer(std::string_view layer) {
  Erase(nodeAlphaBindings_, layer);
  Erase(nodeHitMasks_, layer);
}

void LayerTransforms::SaveLayer(std::string_view layer, LayerRestorers& restorers) {
  SaveRecord(nodeAlphaBindings_, layer, restorers);
  SaveRecord(nodeHitMasks_, layer, restorers);
}

}  // namespace zadaradud
