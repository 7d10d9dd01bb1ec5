// An object that shows a text.
#pragma once

#include <array>
#include <cstdint>
#include <nlohmann/json.hpp>
#include <string>
#include <string_view>
#include <vector>

#include "Scene/Parse/wpscene/WPImageEffect.h"
#include "Scene/Parse/wpscene/WPMiscObjectBase.h"
#include "Scene/Text/TextStyle.h"

namespace zadaradud::wpscene {

struct WPTextObject : WPMiscObjectBase {
  nlohmann::json text;  // both as written, for what may drive them
  nlohmann::json font = "systemfont_arial";
  float pointSize = 32;
  std::array<float, 2> padding{32, 32};
  std::array<float, 2> spacing{};
  std::string horizontalAlign = "center";
  std::string verticalAlign = "center";
  std::string anchor;
  std::uint32_t maxRows = 1;
  float maxWidth = 500;
  bool limitRows = false;
  bool limitWidth = false;
  bool limitUseEllipsis = false;
  bool blockAlign = false;

  std::array<float, 3> color{1, 1, 1};
  float alpha = 1;
  float brightness = 1;
  std::int32_t colorBlendMode = 0;
  std::array<float, 2> size{};  // as the editor measured it
  bool clampUvs = true;
  bool perspective = false;
  bool copyBackground = false;
  bool solid = true;
  bool disablePropagation = false;
  bool opaqueBackground = false;
  bool ledSource = false;
  std::array<float, 3> backgroundColor{};
  float backgroundBrightness = 1;
  bool msdf = false;
  std::string depthTest = "enabled";

  TextStyle style;

  std::vector<WPImageEffect> effects;

  // False for what is no object. Members of the wrong kind are passed over.
  bool FromJson(const nlohmann::json& json, const fs::VFS& vfs);
};

// A number is both components; a text gives the first, and the second or 0.
void ReadMiscPairSetting(const nlohmann::json& object, std::string_view key, std::array<float, 2>& pair);

// A member that is there but neither a plain text nor one that the user chooses gives the fallback.
void ReadMiscEnumWord(const nlohmann::json& object, std::string_view key, std::string_view fallback, std::string& word);

// A text, or a setting's "value" or else its "text"; empty for anything else.
std::string SettingText(const nlohmann::json& setting);

}  // namespace zadaradud::wpscene
