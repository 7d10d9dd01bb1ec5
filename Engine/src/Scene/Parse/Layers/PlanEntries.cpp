#include "Scene/Parse/Layers/PlanEntries.h"

#include <array>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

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

// Scripts that go through numbered layers put their names together: getLayer('frame ' + i).
bool ScriptsName(const json& object, std::int32_t id, const ScriptLiteralSet& scripts) {
  const std::string_view name = NameOf(object), unnumbered = name.substr(0, name.find_last_not_of("0123456789") + 1);
  const auto isLiteral = [&](std::string_view text) { return !text.empty() && scripts.literals.contains(text); };
  return scripts.layerIds.contains(id) || isLiteral(name) || isLiteral(unnumbered);
}

bool ScriptsMayShow(const json& object, std::int32_t id, const ScriptLiteralSet& scripts) {
  ScriptSources own;
  CollectScriptSources(object, own);
  return !own.empty() || scripts.listsLayers || ScriptsName(object, id, scripts);
}

bool NeededWhileHidden(const json& object, const EntryPlan& plan, const LayerDemand& demand) {
  if (demand.dependencyIds.contains(plan.id)) return true;
  if (plan.kind == EntryKind::Model && demand.reflectionDeclared) return true;
  if (plan.kind == EntryKind::Image && demand.reachableIds.contains(plan.id)) return true;
  return ScriptsMayShow(object, plan.id, demand.scripts);
}

void ChooseMode(const json& object, bool isParent, const LayerDemand& demand, EntryPlan& plan) {
  const bool hidden = StaticallyHidden(object);
  const auto buildOr = [&plan](bool build, EntryMode otherwise) { plan.mode = build ? EntryMode::Build : otherwise; };
  switch (plan.kind) {
    case EntryKind::None:
      break;
    case EntryKind::Sound:
      buildOr(!hidden, EntryMode::Skip);
      break;
    case EntryKind::Light:
      buildOr(!hidden || ScriptsMayShow(object, plan.id, demand.scripts),
              isParent ? EntryMode::NodeOnly : EntryMode::Skip);
      plan.nodeFirst = plan.mode == EntryMode::NodeOnly;
      break;
    case EntryKind::Plain:
      plan.mode = plan.id != 0 ? EntryMode::NodeOnly : EntryMode::Skip;
      break;
    case EntryKind::Shape:
      if (plan.id == 0) break;
      buildOr(!hidden || ScriptsMayShow(object, plan.id, demand.scripts), EntryMode::NodeOnly);
      plan.nodeFirst = true;
      break;
    case EntryKind::Text:
      buildOr(plan.id != 0, EntryMode::Skip);
      plan.nodeFirst = plan.id != 0 && isParent;
      break;
    case EntryKind::Image:
    case EntryKind::Particle:
    case EntryKind::Model:
    case EntryKind::Camera: {
      if (plan.id == 0) break;
      buildOr(!hidden || NeededWhileHidden(object, plan, demand), isParent ? EntryMode::NodeOnly : EntryMode::Skip);
      const bool keepsNode = plan.kind == EntryKind::Model || plan.kind == EntryKind::Camera;
      plan.nodeFirst = isParent && (plan.mode == EntryMode::NodeOnly || keepsNode);
      break;
    }
  }
}

// The node of a hidden layer, which is only there for its children.
bool StandsIn(const EntryPlan& plan) {
  return plan.mode == EntryMode::NodeOnly && plan.kind != EntryKind::Plain && plan.kind != EntryKind::Shape;
}

// Lights and stand-ins don't count: no other layer loses its name to them.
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
    else if (!StandsIn(plan))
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
      // Sounds alone are built without an id.
      return plan.id != 0 ? "__we_layer_" + id : "__we_layer_s" + std::to_string(index);
  }
}

// Bindings and scripts find their node by its layer's name, so that of two layers with one name the first would move
// the second. The last one that is built keeps the name.
void TellNamesakesApart(std::vector<EntryPlan>& plans) {
  StringSet taken;
  for (const bool standIns : {false, true}) {
    for (std::size_t i = plans.size(); i-- > 0;) {
      EntryPlan& plan = plans[i];
      if (plan.mode == EntryMode::Skip || StandsIn(plan) != standIns || taken.insert(plan.name).second) continue;
      plan.name = LayerName({}, plan, i, {});
      while (!taken.insert(plan.name).second) plan.name += "_" + std::to_string(i);
    }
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

bool MayShow(const json& object, const LayerDemand& demand) {
  EntryPlan plan{.kind = ClassifyEntry(object), .id = EntryId(object)};
  ChooseMode(object, false, demand, plan);
  return plan.mode == EntryMode::Build;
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
    plan.referenced = isParent || (demand.scripts.createsLayers && IsComposeLayer(object) &&
                                   ScriptsName(object, plan.id, demand.scripts));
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
