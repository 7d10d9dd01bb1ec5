#include "Scene/Parse/Layers/PlanEntries.h"

#include <array>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "Scene/Parse/Layers/ScriptSources.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Utils/StringMap.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using wpscene::Member;

std::string_view NameOf(const json& object) {
  const json& name = Member(object, "name");
  return name.is_string() ? std::string_view(name.get_ref<const std::string&>()) : std::string_view();
}

std::unordered_set<std::int32_t> ParentIds(const json& objects) {
  std::unordered_set<std::int32_t> ids;
  for (const json& object : objects)
    if (const auto parent = wpscene::ReadExactInteger(Member(object, "parent"))) ids.insert(*parent);
  return ids;
}

bool HasScript(const json& object) {
  ScriptSources own;
  CollectScriptSources(object, own);
  return !own.empty();
}

// Sounds and lights need little, and shadows and volumetric light are planned with all lights.
bool NeededWhileHidden(const json& object, const EntryPlan& plan, const LayerDemand& demand) {
  if (plan.kind == EntryKind::Light || plan.kind == EntryKind::Sound) return demand.scripted;
  if (plan.kind == EntryKind::Model && demand.reflectionDeclared) return true;
  return demand.dependencyIds.contains(plan.id) || HasScript(object);
}

void ChooseMode(const json& object, bool isParent, const LayerDemand& demand, EntryPlan& plan) {
  const bool needsNoId = plan.kind == EntryKind::Sound || plan.kind == EntryKind::Light;
  if (plan.kind == EntryKind::None || (plan.id == 0 && !needsNoId)) return;
  if (plan.kind == EntryKind::Plain)
    plan.mode = EntryMode::NodeOnly;
  else if (plan.kind == EntryKind::Text || !StaticallyHidden(object) || NeededWhileHidden(object, plan, demand))
    plan.mode = EntryMode::Build;
  else if (plan.id != 0)
    plan.mode = EntryMode::StandIn;

  const bool keepsNode = plan.kind == EntryKind::Text || plan.kind == EntryKind::Model;
  plan.nodeFirst = plan.mode == EntryMode::Build && (plan.kind == EntryKind::Shape || (isParent && keepsNode));
}

// Lights don't count: no other layer loses its name to them.
struct NameCounts {
  std::unordered_map<std::string_view, int> texts, others;

  static int Of(const std::unordered_map<std::string_view, int>& counts, std::string_view name) {
    const auto found = counts.find(name);
    return found == counts.end() ? 0 : found->second;
  }
};

NameCounts CountNames(const json& objects, const std::vector<EntryPlan>& plans) {
  NameCounts counts;
  for (std::size_t i = 0; i < plans.size(); ++i) {
    const EntryPlan& plan = plans[i];
    const std::string_view name = NameOf(objects[i]);
    if (plan.mode == EntryMode::Skip || plan.kind == EntryKind::Light || name.empty()) continue;
    if (plan.kind == EntryKind::Text)
      ++counts.texts[name];
    else
      ++counts.others[name];
  }
  return counts;
}

std::string LayerName(std::string_view authored, const EntryPlan& plan, std::size_t index, const NameCounts& counts) {
  const std::string id = std::to_string(plan.id);
  const int others = NameCounts::Of(counts.others, authored);
  switch (plan.kind) {
    case EntryKind::Light:
      return !authored.empty() && others == 0 ? std::string(authored) : "__we_light_" + id;
    case EntryKind::Text:
      return !authored.empty() && others == 0 && NameCounts::Of(counts.texts, authored) <= 1 ? std::string(authored)
                                                                                             : "__we_text_" + id;
    default:
      if (!authored.empty() && others <= 1) return std::string(authored);
      // Of these, sounds alone are built without an id.
      return plan.id != 0 ? "__we_layer_" + id : "__we_layer_s" + std::to_string(index);
  }
}

// Bindings and scripts find their node by its layer's name, so that of two layers with one name the first would move
// the second. The last one keeps the name.
void TellNamesakesApart(std::vector<EntryPlan>& plans) {
  StringSet taken;
  for (std::size_t i = plans.size(); i-- > 0;) {
    EntryPlan& plan = plans[i];
    if (plan.mode == EntryMode::Skip || taken.insert(plan.name).second) continue;
    plan.name = LayerName({}, plan, i, {});
    while (!taken.insert(plan.name).second) plan.name += "_" + std::to_string(i);
  }
}

}  // namespace

std::int32_t EntryId(const json& object) { return wpscene::ReadExactInteger(Member(object, "id")).value_or(0); }

EntryKind ClassifyEntry(const json& object) {
  if (!object.is_object()) return EntryKind::None;
  constexpr std::array<std::pair<std::string_view, EntryKind>, 7> kKinds{{{"image", EntryKind::Image},
                                                                          {"particle", EntryKind::Particle},
                                                                          {"sound", EntryKind::Sound},
                                                                          {"light", EntryKind::Light},
                                                                          {"text", EntryKind::Text},
                                                                          {"model", EntryKind::Model},
                                                                          {"camera", EntryKind::Camera}}};
  bool unusable = false;
  for (const auto& [key, kind] : kKinds) {
    const auto member = object.find(key);
    if (member == object.end()) continue;
    if (kind == EntryKind::Image ? member->is_string() : !member->is_null()) return kind;
    unusable = true;
  }
  if (unusable) return EntryKind::None;
  return Member(object, "shape").is_string() ? EntryKind::Shape : EntryKind::Plain;
}

bool IsComposeLayer(const json& object) {
  const json& image = Member(object, "image");
  return image == "models/util/composelayer.json" || image == "models/util/composelayer_depthtest.json";
}

bool StaticallyHidden(const json& object) {
  const json& visible = Member(object, "visible");
  if (visible.is_boolean()) return !visible.get<bool>();
  if (!visible.is_object() || visible.contains("script") || visible.contains("user")) return false;
  const json& value = Member(visible, "value");
  return value.is_boolean() && !value.get<bool>();
}

std::vector<EntryPlan> PlanEntries(const json& objects, const LayerDemand& demand) {
  const std::unordered_set<std::int32_t> parents = ParentIds(objects);
  std::vector<EntryPlan> plans(objects.size());
  std::int32_t lights = 0;
  for (std::size_t i = 0; i < plans.size(); ++i) {
    const json& object = objects[i];
    EntryPlan& plan = plans[i];
    plan.kind = ClassifyEntry(object);
    if (plan.kind == EntryKind::None) continue;
    plan.id = EntryId(object);
    const bool isParent = plan.id != 0 && parents.contains(plan.id);
    plan.referenced = isParent;
    if (plan.kind == EntryKind::Light) plan.lightIndex = lights++;
    ChooseMode(object, isParent, demand, plan);
  }

  const NameCounts counts = CountNames(objects, plans);
  for (std::size_t i = 0; i < plans.size(); ++i)
    if (plans[i].mode != EntryMode::Skip) plans[i].name = LayerName(NameOf(objects[i]), plans[i], i, counts);
  TellNamesakesApart(plans);
  return plans;
}

}  // namespace zadaradud
