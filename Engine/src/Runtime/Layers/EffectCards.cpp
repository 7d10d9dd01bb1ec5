#include "Runtime/Layers/EffectCards.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Texts/TextCards.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffect.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneMesh.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

namespace {

void SyncFinalCard(SceneNode& card, const SceneNode& source, const Matrix4d& place) {
  const std::optional<Matrix4d>& current = card.renderOverride;
  if (!current || (*current != place && !linalg::IsApprox(*current, place, 1e-12))) card.renderOverride = place;
  card.SetTranslate(source.Translate());
  card.SetScale(source.Scale());
  card.SetRotation(source.Rotation());
}

bool MovedVisibly(const Matrix4d& from, const Matrix4d& to) {
  return from != to && !std::ranges::all_of((to - from).data, [](double d) { return std::abs(d) <= 1e-6; });
}

}  // namespace

void EffectCards::RegisterNodeEffectFinal(std::string layer, SceneNode* node, SceneImageEffectLayer* effectLayer,
                                          const TextLayerRenderFrame& frame) {
  if (!effectLayer || !node || layer.empty()) return;
  context_.nodes->RegisterNode(layer, node);
  const LayerRecord* const record = context_.nodes->FindLayer(layer);
  links_.Set(std::move(layer), {record, effectLayer, frame});
}

void EffectCards::ApplyEffectFinalBindings() {
  for (const EffectCardLink& link : links_.all) {
    const SceneNode* const source = link.layer->node;
    if (!source) continue;
    const Matrix4d place = source->ShownTrans();
    SceneNode& finalNode = link.effectLayer->FinalNode();
    SyncFinalCard(finalNode, *source, place);
    SceneNode* const pass = link.effectLayer->ResolvedFinalRenderNode();
    if (pass && pass != &finalNode) SyncFinalCard(*pass, *source, place);
  }
}

SceneMesh* EffectCards::ResultOfEffects(std::string_view layer) const {
  const EffectCardLink* const link = EffectFinal(layer);
  if (!link || !link->layer->node || link->effectLayer->bypassed) return nullptr;
  SceneMesh& result = link->effectLayer->FinalMesh();
  return result.update == MeshUpdate::Static ? &result : nullptr;
}

void EffectCards::RegisterPassthroughCard(std::shared_ptr<SceneNode> node, std::shared_ptr<SceneMesh> mesh,
                                          Layout layout, const Matrix4d& world) {
  if (node && mesh && layout) passthroughCards_.push_back({node, std::move(mesh), std::move(layout), world});
}

void EffectCards::ReplaceCardMesh(const SceneMesh& old, const std::shared_ptr<SceneMesh>& mesh,
                                  const Vector2f& factor) {
  for (PassthroughCard& card : passthroughCards_) {
    const std::shared_ptr<SceneNode> node = card.node.lock();
    if (!node || card.mesh.get() != &old) continue;
    card.mesh = mesh;
    card.stretch = {card.stretch.x() * factor.x(), card.stretch.y() * factor.y()};
    card.lastTransform = node->ShownTrans();
    card.layout(*mesh, card.lastTransform, card.stretch);
  }
}

void EffectCards::ApplyPassthroughCards(bool force) {
  std::erase_if(passthroughCards_, [](const PassthroughCard& card) { return card.node.expired(); });
  if (passthroughCards_.empty()) return;
  const SceneCamera* const camera = context_.scene ? context_.scene->mainCamera : nullptr;
  const Matrix4d view = camera ? camera->GetViewProjectionMatrix() : Matrix4d::Identity();
  const bool cameraMoved = MovedVisibly(lastView_, view);
  if (cameraMoved) lastView_ = view;
  for (PassthroughCard& card : passthroughCards_) {
    const std::shared_ptr<SceneNode> node = card.node.lock();
    const Matrix4d world = node->ShownTrans();
    const bool follows = cameraMoved && card.mesh->update != MeshUpdate::Static;
    if (!force && !follows && !MovedVisibly(card.lastTransform, world)) continue;
    card.lastTransform = world;
    card.layout(*card.mesh, world, card.stretch);
    if (node->mesh != card.mesh) continue;
    if (card.mesh->update == MeshUpdate::Static)
      context_.changes->MarkSceneGraphMutated("passthrough-card");
    else
      card.mesh->MarkChanged();
  }
}

void EffectCards::FollowTints() const {
  const auto changed = [](const EffectCardLink& link) { return link.effectLayer->TakeTintChange(); };
  if (std::ranges::count_if(links_.all, changed) > 0) context_.changes->MarkSceneGraphMutated("effect-visibility");
}

void EffectCards::RegisterEffectVisibility(std::shared_ptr<SceneImageEffect> effect,
                                           std::unique_ptr<DynamicValue> value) {
  if (!effect || !value) return;
  effectVisibility_[effect.get()] = value.get();
  effect->visible = value->getBool();
  context_.values->RegisterDynamicValueListener(
      std::move(value),
      [this, effect = std::move(effect)](const DynamicValue& v) {
        if (v.getBool() == effect->visible) return;
        effect->visible = v.getBool();
        context_.changes->MarkSceneGraphMutated("effect-visibility");
        context_.textCards->RefreshTextEffectGates(*effect);
      },
      false);
}

DynamicValue* EffectCards::EffectVisibilityValue(const SceneImageEffect* effect) const {
  const auto found = effectVisibility_.find(effect);
  return found == effectVisibility_.end() ? nullptr : found->second;
}

void EffectCards::ForgetLayer(std::string_view layer) { links_.Erase(layer); }

void EffectCards::SaveLayer(std::string_view layer, LayerRestorers& restorers) {
  if (const EffectCardLink* link = links_.At(layer))
    restorers.push_back([this, name = std::string(layer), saved = *link] {
      links_.Set(name, saved).layer = &context_.nodes->Layer(name);
    });
}

void EffectCards::ForgetValue(const DynamicValue* value) {
  std::erase_if(effectVisibility_, [value](const auto& effect) { return effect.second == value; });
}

}  // namespace zadaradud
