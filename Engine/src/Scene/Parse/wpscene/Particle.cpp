#include "Scene/Parse/wpscene/Particle.h"

#include <string_view>
#include <utility>

#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Utils/Json.h"
#include "Utils/Log.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;

constexpr int kMostLevels = ParticleChildBudget().levels;
constexpr int kMostFiles = ParticleChildBudget().files;

template <class Record>
void ReadEach(const json::array_t& list, std::vector<Record>& out) {
  out.clear();
  for (const json& element : list) out.emplace_back().FromJson(element);
}

}  // namespace

void ParticleControlpoint::FromJson(const json& entry) {
  GetJsonValue(entry, "flags", flags);
  GetJsonValue(entry, "offset", offset);
  hasAngles = GetJsonValue(entry, "angles", angles);
  GetJsonValue(entry, "parentcontrolpoint", parentcontrolpoint);
}

bool ParticleChild::FromJson(const json& entry, const fs::VFS& vfs, ParticleChildBudget& budget) {
  if (budget.levels == 0) {
    ZLOG_ERROR("particle child nests deeper than %d files; entry dropped", kMostLevels);
    return false;
  }
  GetJsonValue(entry, "flags", flags);
  GetJsonValue(entry, "name", name);
  if (name.empty()) return false;

  json file;
  if (!ReadAssetJson(vfs, name, file)) {
    ZLOG_ERROR("can't load child particle json: %s", name.c_str());
    return false;
  }
  --budget.levels;
  const bool usable = particle.FromJson(file, vfs, budget);
  ++budget.levels;
  if (!usable) {
    ZLOG_ERROR("child particle '%s' is not a usable particle file", name.c_str());
    return false;
  }

  GetJsonValue(entry, "type", type);
  GetJsonValue(entry, "maxcount", maxcount);
  GetJsonValue(entry, "controlpointstartindex", controlpointstartindex);
  GetJsonValue(entry, "probability", probability);
  GetJsonValue(entry, "origin", origin);
  GetJsonValue(entry, "scale", scale);
  GetJsonValue(entry, "angles", angles);
  return true;
}

bool Particle::FromJson(const json& file, const fs::VFS& vfs, ParticleChildBudget& budget) {
  if (!file.is_object() || !file.contains("emitter")) {
    ZLOG_ERROR("particle file has no emitter key");
    return false;
  }
  std::string materialPath;
  json document;
  GetJsonValue(file, "material", materialPath);
  if (materialPath.empty() || !ReadAssetJson(vfs, materialPath, document)) {
    ZLOG_ERROR("can't load particle material json: %s", materialPath.c_str());
    return false;
  }
  material.FromJson(document);

  ReadEach(ListMember(file, "emitter"), emitter);
  initializer = ListMember(file, "initializer");
  operator_ = ListMember(file, "operator");
  if (Member(file, "renderer").is_array())
    ReadEach(ListMember(file, "renderer"), renderer);
  else
    renderer.assign(1, {.name = "sprite"});
  ReadEach(ListMember(file, "controlpoint"), controlpoint);

  children.clear();
  for (const json& entry : ListMember(file, "children")) {
    if (budget.files == 0) {
      ZLOG_ERROR("particle object has more than %d child files; further entries dropped", kMostFiles);
      break;
    }
    --budget.files;
    if (ParticleChild child; child.FromJson(entry, vfs, budget)) children.push_back(std::move(child));
  }

  GetJsonValue(file, "animationmode", animationmode);
  GetJsonValue(file, "sequencemultiplier", sequencemultiplier);
  GetJsonValue(file, "maxcount", maxcount);
  GetJsonValue(file, "starttime", starttime);
  GetJsonValue(file, "flags", flags);
  return true;
}

}  // namespace zadaradud::wpscene
