#include "Scene/Parse/wpscene/WPScene.h"

#include <nlohmann/json.hpp>

#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Utils/Log.h"

namespace zadaradud::wpscene {

using nlohmann::json;

bool WPSceneCamera::FromJson(const json& block) {
  if (!block.is_object()) return false;
  ReadPlainVec(block, "center", center);
  ReadPlainVec(block, "eye", eye);
  ReadPlainVec(block, "up", up);
  paths.clear();
  for (const json& path : ListMember(block, "paths")) paths.push_back(path.is_string() ? path.get<std::string>() : "");
  return true;
}

bool WPScene::FromJson(const json& document, std::uint16_t newPackageVersion) {
  if (!document.is_object()) return false;
  packageVersion = newPackageVersion;
  if (const json& member = Member(document, "version"); member.is_number_unsigned())
    version = ReadWholeNumber<std::int32_t>(member).value_or(version);
  if (!camera.FromJson(Member(document, "camera"))) ZLOG_ERROR("scene has no camera block, using defaults");
  if (!general.FromJson(Member(document, "general"), packageVersion))
    ZLOG_ERROR("scene has no general block, using defaults");
  return true;
}

}  // namespace zadaradud::wpscene
