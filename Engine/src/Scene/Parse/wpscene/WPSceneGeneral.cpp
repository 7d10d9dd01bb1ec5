#include "Scene/Parse/wpscene/WPSceneGeneral.h"

#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;

// Null for a scene that is seen in perspective.
void ReadProjection(const json& block, WPSceneGeneral& general) {
  const auto member = block.find("orthogonalprojection");
  if (member == block.end()) return;
  general.orthogonal = !member->is_null();
  general.orthogonalprojection.FromJson(*member);
  const auto& [width, height, automatic] = general.orthogonalprojection;
  general.orthogonalSized = general.orthogonal && (automatic || (width != 0 && height != 0));
}

void KeepDriven(const json& block, std::initializer_list<const char*> keys, json& settings) {
  for (const char* key : keys)
    if (const json& member = Member(block, key); SettingIsDriven(member)) settings[key] = member;
}

void ReadForces(const json& block, WPSceneGeneral& general) {
  ReadPlainFlag(block, "windenabled", general.windenabled);
  ReadPlainVec(block, "winddirection", general.winddirection);
  ReadPlainNumber(block, "windstrength", general.windstrength);
  ReadPlainVec(block, "gravitydirection", general.gravitydirection);
  ReadPlainNumber(block, "gravitystrength", general.gravitystrength);
  KeepDriven(block, {"windenabled", "winddirection", "windstrength", "gravitydirection", "gravitystrength"},
             general.forceSettings);
}

}  // namespace

bool Orthogonalprojection::FromJson(const json& block) {
  if (!block.is_object()) return false;
  if (const auto member = block.find("auto"); member != block.end()) {
    auto_ = member->is_boolean() && member->get<bool>();
    return true;
  }
  ReadNumberSetting(block, "width", width);
  ReadNumberSetting(block, "height", height);
  return true;
}

bool WPSceneGeneral::FromJson(const json& block, std::uint16_t packageVersion) {
  if (!block.is_object()) return false;
  const auto since = [&](int version) { return packageVersion == 0 || packageVersion >= version; };

  ReadTolerantVec3Setting(block, "clearcolor", clearcolor, clearcolorSetting);
  clearcolorDriven = SettingIsDriven(clearcolorSetting);
  ReadPlainFlag(block, "clearenabled", clearenabled);

  ReadProjection(block, *this);
  ReadScalarSetting(block, "zoom", zoom, zoomSetting);
  ReadPlainNumber(block, "fov", fov);
  ReadPlainNumber(block, "nearz", nearz);
  ReadPlainNumber(block, "farz", farz);
  ReadPlainNumber(block, "perspectiveoverridefov", perspectiveoverridefov);
  KeepDriven(block, {"clearenabled", "fov", "nearz", "farz", "perspectiveoverridefov"}, viewSettings);

  ReadVec3Setting(block, "ambientcolor", ambientcolor, ambientcolorSetting);
  ReadVec3Setting(block, "skylightcolor", skylightcolor, skylightcolorSetting);

  ReadPlainFlag(block, "camerafade", camerafade);
  ReadScalarSetting(block, "camerashake", camerashake, camerashakeSetting);
  ReadScalarSetting(block, "camerashakeamplitude", camerashakeamplitude, camerashakeamplitudeSetting);
  ReadScalarSetting(block, "camerashakespeed", camerashakespeed, camerashakespeedSetting);
  ReadScalarSetting(block, "camerashakeroughness", camerashakeroughness, camerashakeroughnessSetting);
  ReadScalarSetting(block, "cameraparallax", cameraparallax, cameraparallaxSetting);
  ReadScalarSetting(block, "cameraparallaxamount", cameraparallaxamount, cameraparallaxamountSetting);
  ReadScalarSetting(block, "cameraparallaxdelay", cameraparallaxdelay, cameraparallaxdelaySetting);
  ReadScalarSetting(block, "cameraparallaxmouseinfluence", cameraparallaxmouseinfluence,
                    cameraparallaxmouseinfluenceSetting);

  ReadScalarSetting(block, "bloom", bloom, bloomSetting);
  ReadScalarSetting(block, "bloomstrength", bloomstrength, bloomstrengthSetting);
  ReadScalarSetting(block, "bloomthreshold", bloomthreshold, bloomthresholdSetting);

  ReadPlainFlag(block, "fogheight", fogheight);
  KeepSetting(block, "fogheight", fogheightSetting);
  ReadScalarSetting(block, "fogheightstart", fogheightstart, fogheightstartSetting);
  ReadScalarSetting(block, "fogheightend", fogheightend, fogheightendSetting);
  ReadScalarSetting(block, "fogheightstartdensity", fogheightstartdensity, fogheightstartdensitySetting);
  ReadScalarSetting(block, "fogheightenddensity", fogheightenddensity, fogheightenddensitySetting);
  ReadVec3Setting(block, "fogheightcolor", fogheightcolor, fogheightcolorSetting);

  if (since(10)) {
    ReadPlainFlag(block, "hdr", hdr);
    ReadPlainFlag(block, "norecompile", norecompile);
    ReadScalarSetting(block, "bloomhdrstrength", bloomhdrstrength, bloomhdrstrengthSetting);
    ReadScalarSetting(block, "bloomhdrthreshold", bloomhdrthreshold, bloomhdrthresholdSetting);
    ReadScalarSetting(block, "bloomhdrscatter", bloomhdrscatter, bloomhdrscatterSetting);
    ReadScalarSetting(block, "bloomhdrfeather", bloomhdrfeather, bloomhdrfeatherSetting);
    KeepSetting(block, "bloomhdriterations", bloomhdriterationsSetting);
    ReadNumberSetting(block, "bloomhdriterations", bloomhdriterations);
  }
  if (since(20)) {
    ReadTolerantVec3Setting(block, "bloomtint", bloomtint, bloomtintSetting);
    bloomtintDriven = SettingIsDriven(bloomtintSetting);
  }
  if (since(21)) {
    ReadForces(block, *this);
    if (const json& member = Member(block, "lightconfig"); member.is_object()) lightconfig = member;
  }
  if (since(22)) {
    ReadPlainFlag(block, "transparentsorting", transparentsorting);
    ReadPlainFlag(block, "customsortorder", customsortorder);
    KeepDriven(block, {"transparentsorting", "customsortorder"}, viewSettings);
    ReadPlainFlag(block, "fogdistance", fogdistance);
    KeepSetting(block, "fogdistance", fogdistanceSetting);
    ReadScalarSetting(block, "fogdistancestart", fogdistancestart, fogdistancestartSetting);
    ReadScalarSetting(block, "fogdistanceend", fogdistanceend, fogdistanceendSetting);
    ReadScalarSetting(block, "fogdistancestartdensity", fogdistancestartdensity, fogdistancestartdensitySetting);
    ReadScalarSetting(block, "fogdistanceenddensity", fogdistanceenddensity, fogdistanceenddensitySetting);
    ReadVec3Setting(block, "fogdistancecolor", fogdistancecolor, fogdistancecolorSetting);
  }
  return true;
}

}  // namespace zadaradud::wpscene
