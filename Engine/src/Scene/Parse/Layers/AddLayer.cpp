#include "Scene/Parse/Layers/AddLayer.h"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <string>
#include <utility>

#include "Runtime/Bindings/NodeBindings.h"
#include "Runtime/Layers/LayerNames.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/NodeTransformSettings.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/WPMiscObjectBase.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using wpscene::WPMiscObjectBase;

ReflectionClass ReflectionClassOf(EntryKind kind) {
  switch (kind) {
    case EntryKind::Image:
      return ReflectionClass::Image;
    case EntryKind::Model:
      return ReflectionClass::Model;
    case EntryKind::Particle:
      return ReflectionClass::Particle;
    case EntryKind::Text:
      return ReflectionClass::Text;
    default:
      return ReflectionClass::None;
  }
}

// Layers are added in the document's order.
ParsedLayer* FindLayer(std::deque<ParsedLayer>& layers, std::size_t index) {
  const auto found = std::ranges::lower_bound(layers, index, {}, &ParsedLayer::index);
  return found != layers.end() && found->index == index ? &*found : nullptr;
}

std::shared_ptr<SceneNode> MakeNode(const json& object, const WPMiscObjectBase& common, const EntryPlan& plan) {
  auto node = std::make_shared<SceneNode>(plan.name, Vector3f{common.origin[0], common.origin[1], common.origin[2]},
                                          Vector3f{common.scale[0], common.scale[1], common.scale[2]},
                                          Vector3f{common.angles[0], common.angles[1], common.angles[2]});
  node->id = plan.id;
  node->parallaxDepth = {common.parallaxDepth[0], common.parallaxDepth[1]};
  node->reflectionClass = ReflectionClassOf(plan.kind);
  node->excludedFromReflection = wpscene::Member(object, "reflected") == false;
  return node;
}

void RegisterNames(SceneRuntimeContext& runtime, const ParsedLayer& layer) {
  runtime.nodes->RegisterNode(layer.name, layer.node.get());
  runtime.names->RegisterLayerId(layer.id, layer.name);
  if (layer.authoredName != layer.name) runtime.names->RegisterLayerAuthoredName(layer.name, layer.authoredName);
  if (!layer.authoredName.empty()) runtime.nodes->RegisterLayerAlias(layer.authoredName, layer.name);
}

bool HasScript(const json& setting) { return setting.is_object() && setting.contains("script"); }

// A script that places the layer comes after those of its other settings.
void BindTransforms(ParseContext& ctx, const ParsedLayer& layer, const WPMiscObjectBase& common, bool animate) {
  auto bind = [&ctx, weakNode = std::weak_ptr(layer.node), name = layer.name, origin = common.originSetting,
               scale = common.scaleSetting, angles = common.anglesSetting, animate] {
    const std::shared_ptr<SceneNode> node = weakNode.lock();
    if (node && ctx.scene->runtime)
      RegisterNodeTransformSettings(*ctx.scene->runtime, node.get(), name, origin, scale, angles, animate);
  };
  const bool scripted =
      HasScript(common.originSetting) || HasScript(common.scaleSetting) || HasScript(common.anglesSetting);
  if (scripted && !ctx.runtimeBuild)
    ctx.deferredWork.push_back(std::move(bind));
  else
    bind();
}

void BindVisibility(SceneRuntimeContext* runtime, const ParsedLayer& layer, const WPMiscObjectBase& common) {
  layer.node->omitWhileHidden = !HasScript(common.visibleSetting);
  if (!runtime || !common.visibleDriven) return;
  std::unique_ptr<DynamicValue> value = ResolveBoolSetting(*runtime, common.visibleSetting, layer.name);
  layer.node->visible = value->getBool();
  runtime->nodeBindings->RegisterNodeVisibility(layer.name, layer.node.get(), std::move(value));
}

ParsedLayer& NewLayer(ParseContext& ctx, std::size_t index, const json& object, const EntryPlan& plan,
                      const WPMiscObjectBase& common) {
  ParsedLayer layer;
  layer.index = index;
  layer.id = plan.id;
  if (plan.id != 0) layer.parentId = wpscene::ReadExactInteger(wpscene::Member(object, "parent")).value_or(-1);
  layer.name = plan.name;
  wpscene::ReadText(object, "name", layer.authoredName);
  wpscene::ReadText(object, "attachment", layer.attachment);
  layer.node = MakeNode(object, common, plan);
  layer.node->visible = common.visible;
  if (ctx.scene->runtime) RegisterNames(*ctx.scene->runtime, layer);
  return ctx.layers.emplace_back(std::move(layer));
}

}  // namespace

ParsedLayer& AddLayer(ParseContext& ctx, std::size_t index, const json& object, const EntryPlan& plan,
                      bool animateTransforms) {
  ParsedLayer* const known = FindLayer(ctx.layers, index);
  if (known && known->bound) return *known;
  WPMiscObjectBase common;
  common.FromCommonJson(object);
  ParsedLayer& layer = known ? *known : NewLayer(ctx, index, object, plan, common);
  layer.bound = true;
  SceneRuntimeContext* const runtime = ctx.scene->runtime.get();
  if (runtime) {
    BindTransforms(ctx, layer, common, animateTransforms);
  } else if (ctx.scene->transparentSorting) {
    ctx.scene->sortingOrigins.try_emplace(layer.node.get(), layer.node->Translate());
  }
  BindVisibility(runtime, layer, common);
  return layer;
}

ParsedLayer& AddStandIn(ParseContext& ctx, std::size_t index, const json& object, const EntryPlan& plan) {
  WPMiscObjectBase common;
  common.FromCommonJson(object);
  return NewLayer(ctx, index, object, plan, common);
}

}  // namespace zadaradud
