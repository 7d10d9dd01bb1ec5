#include "Scene/Parse/wpscene/WPParticleObject.h"

#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Parse/wpscene/SettingView.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Utils/Json.h"
#include "Utils/Log.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;

bool LoadParticleFile(const std::string& path, const fs::VFS& vfs, Particle& particle) {
  json file;
  if (path.empty() || !ReadAssetJson(vfs, path, file)) {
    ZLOG_ERROR("can't load particle json: %s", path.c_str());
    return false;
  }
  ParticleChildBudget budget;
  if (particle.FromJson(file, vfs, budget)) return true;
  ZLOG_ERROR("particle '%s' is not a usable particle file", path.c_str());
  return false;
}

void ReadPlacement(const json& object, const char* key, std::array<float, 3>& out, json& setting) {
  KeepSetting(object, key, setting);
  SettingView(setting).ReadVec3(out);
}

}  // namespace

bool WPParticleObject::FromJson(const json& object, const fs::VFS& vfs) {
  GetJsonValue(object, "particle", particle);
  const bool usable = LoadParticleFile(particle, vfs, particleFile);

  GetJsonValue(object, "name", name);
  GetJsonValue(object, "id", id);
  GetJsonValue(object, "parent", parent);
  ParseDependencies(object, dependencies);
  ReadPlacement(object, "origin", origin, originSetting);
  ReadPlacement(object, "angles", angles, anglesSetting);
  ReadPlacement(object, "scale", scale, scaleSetting);
  originBound = HasAnyOf(originSetting, {"script", "user"});
  GetJsonValue(object, "parallaxDepth", parallaxDepth);
  GetJsonValue(object, "visible", visible);
  KeepSetting(object, "visible", visibleSetting);
  visibleBound = HasAnyOf(visibleSetting, {"script", "user"});
  if (const json& member = Member(object, "instanceoverride"); member.is_object()) instanceoverride.FromJson(member);
  if (usable) AbsorbFieldBindings(object, fieldBindings);
  return usable;
}

}  // namespace zadaradud::wpscene
