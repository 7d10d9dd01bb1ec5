#include "Scene/Parse/Layers/BuildLayers.h"

#include <exception>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <utility>

#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Layers/LayerNames.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Scene/Parse/Layers/AddLayer.h"
#include "Scene/Parse/Layers/LoadImageEntry.h"
#include "Scene/Parse/Layers/LoadModelEntry.h"
#include "Scene/Parse/Layers/PlanEntries.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/ParseSession.h"
#include "Scene/Parse/Particles/LoadParticleEntry.h"
#include "Scene/Parse/Sounds/WPSoundParser.h"
#include "Scene/Parse/Texts/LoadTextEntry.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Parse/wpscene/WPSoundObject.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using nlohmann::json;

std::string AuthoredName(const json& object) {
  std::string name;
  wpscene::ReadText(object, "name", name);
  return name;
}

// Before any layer is built, so that the document's order alone decides whom a name means.
void DeclareLayers(SceneRuntimeContext& runtime, const json& objects, const std::vector<EntryPlan>& plans) {
  for (std::size_t i = 0; i < plans.size(); ++i) {
    if (plans[i].mode == EntryMode::Skip) continue;
    runtime.names->DeclareLayerName(plans[i].name, AuthoredName(objects[i]));
    if (const auto order = wpscene::ReadWholeNumber<std::int32_t>(wpscene::Member(objects[i], "sortorder")))
      runtime.order->RegisterNodeSortOrder(plans[i].name, *order);
  }
}

void IgnoreCursor(const ParseContext& ctx, const EntryPlan& plan) {
  if (ctx.scene->runtime) ctx.scene->runtime->cursor->SetNodeCursorTarget(plan.name, false, false, false);
}

// Objects are known by their ids: one that would show something and has none is a slip of its author.
void ReportMissingId(const json& object, const EntryPlan& plan) {
  if (plan.id == 0 && plan.kind != EntryKind::None && plan.kind != EntryKind::Plain && !StaticallyHidden(object))
    ZLOG_ERROR("object 0 (%s) is left out: its id is missing or no whole number", AuthoredName(object).c_str());
}

bool LoadSoundEntry(ParseContext& ctx, std::size_t index, const json& object, const EntryPlan& plan) {
  AddLayer(ctx, index, object, plan, false);
  IgnoreCursor(ctx, plan);
  wpscene::WPSoundObject sound;
  if (!sound.FromJson(object)) {
    ZLOG_ERROR("sound object has no list of sounds");
    return false;
  }
  if (ctx.sounds) WPSoundParser::Parse(sound, *ctx.vfs, *ctx.sounds, ctx.scene->runtime.get(), plan.name);
  return true;
}

bool BuildKind(ParseContext& ctx, const wpscene::WPSceneGeneral& general, std::size_t index, const json& object,
               const EntryPlan& plan) {
  switch (plan.kind) {
    case EntryKind::Image:
      return LoadImageEntry(ctx, index, object, plan, general);
    case EntryKind::Particle:
      return LoadParticleEntry(ctx, index, object, plan);
    case EntryKind::Sound:
      return LoadSoundEntry(ctx, index, object, plan);
    case EntryKind::Light:
      return LoadLightEntry(ctx, index, object, plan);
    case EntryKind::Text:
      return LoadTextEntry(ctx, index, object, plan);
    case EntryKind::Model:
      return LoadModelEntry(ctx, index, object, plan);
    case EntryKind::Camera:
      return LoadCameraEntry(ctx, index, object, plan, general);
    case EntryKind::Shape:
      AddShapeQuad(ctx, object, plan);
      return true;
    default:
      return true;
  }
}

bool BuildEntry(ParseContext& ctx, const wpscene::WPSceneGeneral& general, std::size_t index, const json& object,
                const EntryPlan& plan) {
  if (plan.mode == EntryMode::NodeOnly || plan.nodeFirst) {
    AddLayer(ctx, index, object, plan);
    IgnoreCursor(ctx, plan);
  }
  return plan.mode == EntryMode::NodeOnly || BuildKind(ctx, general, index, object, plan);
}

}  // namespace

void BuildLayer(ParseContext& ctx, const wpscene::WPSceneGeneral& general, std::size_t index, const json& object,
                const EntryPlan& plan) {
  const std::string authoredName = AuthoredName(object);
  const ParseObjectScope scope(plan.id, authoredName.empty() ? plan.name : authoredName);
  std::optional<LiveValues::OfLayer> owner;
  if (ctx.scene->runtime) owner.emplace(*ctx.scene->runtime->values, plan.name);
  const std::size_t prewarmed = ctx.prewarmQueue.size();
  bool built = false;
  try {
    built = BuildEntry(ctx, general, index, object, plan);
  } catch (const std::exception& e) {
    ZLOG_ERROR("building an object failed: %s", e.what());
    ctx.prewarmQueue.resize(prewarmed);  // it points to particles that may be gone with the exception
  }
  if (!built) ZLOG_ERROR("object %d (%s) could not be built", plan.id, plan.name.c_str());
}

void RunQueued(std::vector<std::function<void()>>& queue) {
  for (std::size_t i = 0; i < queue.size(); ++i) {
    try {
      std::exchange(queue[i], nullptr)();
    } catch (const std::exception& e) {
      ZLOG_ERROR("finishing a layer failed: %s", e.what());
    }
  }
  queue.clear();
}

void BuildLayers(ParseContext& ctx, const wpscene::WPSceneGeneral& general, std::vector<EntryPlan>& plans) {
  const json& objects = *ctx.objects;
  if (ctx.scene->runtime) DeclareLayers(*ctx.scene->runtime, objects, plans);
  for (std::size_t i = 0; i < plans.size(); ++i) {
    if (plans[i].mode == EntryMode::Skip)
      ReportMissingId(objects[i], plans[i]);
    else if (plans[i].mode == EntryMode::StandIn)
      AddStandIn(ctx, i, objects[i], plans[i]);
    else
      BuildLayer(ctx, general, i, objects[i], plans[i]);
  }
  // A hidden layer may be shown by another one, and show a third.
  for (bool found = true; std::exchange(found, false);) {
    for (std::size_t i = 0; i < plans.size(); ++i) {
      EntryPlan& plan = plans[i];
      if (plan.mode != EntryMode::StandIn || plan.kind != EntryKind::Image || !ctx.linkedLayers.contains(plan.id))
        continue;
      plan.mode = EntryMode::Build;
      BuildLayer(ctx, general, i, objects[i], plan);
      found = true;
    }
  }
}

}  // namespace zadaradud
