// The general settings of a scene's document. What ends in Setting is the member as written, for live binding.
#pragma once

#include <array>
#include <cstdint>
#include <nlohmann/json.hpp>

namespace zadaradud::wpscene {

struct Orthogonalprojection {
  std::int32_t width = 1920;
  std::int32_t height = 1080;
  bool auto_ = false;  // the canvas takes the size of the largest image layer

  bool FromJson(const nlohmann::json& json);
};

struct WPSceneGeneral {
  std::array<float, 3> clearcolor{};
  nlohmann::json clearcolorSetting;
  bool clearcolorDriven = false;
  bool clearenabled = true;

  bool camerafade = true;
  bool camerashake = false;
  float camerashakeamplitude = 0.5f;
  float camerashakespeed = 3.0f;
  float camerashakeroughness = 1.0f;
  nlohmann::json camerashakeSetting, camerashakeamplitudeSetting, camerashakespeedSetting, camerashakeroughnessSetting;

  bool cameraparallax = false;
  float cameraparallaxamount = 0.5f;
  float cameraparallaxdelay = 0.1f;
  float cameraparallaxmouseinfluence = 0.5f;
  nlohmann::json cameraparallaxSetting, cameraparallaxamountSetting, cameraparallaxdelaySetting,
      cameraparallaxmouseinfluenceSetting;

  bool orthogonal = true;       // seen straight on, without perspective
  bool orthogonalSized = true;  // and the projection has a size, or finds one by itself
  Orthogonalprojection orthogonalprojection;

  float zoom = 1.0f;
  nlohmann::json zoomSetting;
  float fov = 50.0f;
  float nearz = 0.1f;
  float farz = 10000.0f;

  std::array<float, 3> ambientcolor{};
  std::array<float, 3> skylightcolor{};

  bool bloom = true;
  float bloomstrength = 2.0f;
  float bloomthreshold = 0.65f;
  nlohmann::json bloomSetting, bloomstrengthSetting, bloomthresholdSetting;

  bool hdr = false;
  float bloomhdrstrength = 2.0f;
  float bloomhdrthreshold = 1.0f;
  float bloomhdrscatter = 1.619f;
  float bloomhdrfeather = 0.1f;
  std::int32_t bloomhdriterations = 8;
  nlohmann::json bloomhdrstrengthSetting, bloomhdrthresholdSetting, bloomhdrscatterSetting, bloomhdrfeatherSetting,
      bloomhdriterationsSetting;
  bool norecompile = false;
  std::array<float, 3> bloomtint{1, 1, 1};
  nlohmann::json bloomtintSetting;
  bool bloomtintDriven = false;

  float perspectiveoverridefov = 0.0f;

  bool windenabled = false;
  std::array<float, 3> winddirection{0.70710677f, 0.70710677f, 0};
  float windstrength = 1.0f;
  std::array<float, 3> gravitydirection{0, -1, 0};
  float gravitystrength = 1.0f;
  nlohmann::json forceSettings;  // those of the five that are driven, by key

  bool transparentsorting = false;
  bool customsortorder = false;

  bool fogdistance = false;
  float fogdistancestart = 1.0f;
  float fogdistanceend = 5.0f;
  float fogdistancestartdensity = 0.0f;
  float fogdistanceenddensity = 1.0f;
  std::array<float, 3> fogdistancecolor{};

  bool fogheight = false;
  float fogheightstart = 1.0f;
  float fogheightend = -3.0f;
  float fogheightstartdensity = 0.0f;
  float fogheightenddensity = 1.0f;
  std::array<float, 3> fogheightcolor{};

  nlohmann::json viewSettings;  // by key, what is driven of the field of view, the planes, clearing and sorting

  nlohmann::json lightconfig;

  nlohmann::json ambientcolorSetting, skylightcolorSetting;
  nlohmann::json fogheightSetting, fogdistanceSetting;
  nlohmann::json fogheightstartSetting, fogheightendSetting, fogheightstartdensitySetting, fogheightenddensitySetting,
      fogheightcolorSetting;
  nlohmann::json fogdistancestartSetting, fogdistanceendSetting, fogdistancestartdensitySetting,
      fogdistanceenddensitySetting, fogdistancecolorSetting;

  // Older packages ignore newer settings; version 0 knows them all.
  bool FromJson(const nlohmann::json& json, std::uint16_t packageVersion = 0);
};

}  // namespace zadaradud::wpscene
