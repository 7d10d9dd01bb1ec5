// Materials as the documents of a wallpaper give them.
#pragma once

#include <cstdint>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

namespace zadaradud::wpscene {

// A texture that is supplied while the scene runs, by the system or by a user property.
struct WPUserTexture {
  std::string name;
  std::string type;  // "system", or empty for a property
};

bool IsSystemUserTexture(const WPUserTexture& texture);

struct WPConstantShaderValue {
  std::vector<float> value;
  std::string user;  // the user property that it follows
  std::optional<std::string> condition;
  std::string script;
  nlohmann::json scriptproperties;
  nlohmann::json animation;
};

// What a material and an override of it have in common. Entry i of the lists is about texture slot i.
struct WPMaterialValues {
  std::vector<std::string> textures;  // "" names none, or leaves the material's
  std::vector<WPUserTexture> usertextures;
  std::unordered_map<std::string, std::int32_t> combos;
  std::unordered_map<std::string, WPConstantShaderValue> constantshadervalues;

  // Lays another's values over these; slots that it leaves empty stay.
  void MergePass(const WPMaterialValues& pass);
};

struct WPMaterialPassBindItem {
  std::string name;        // of the render target or buffer
  std::int32_t index = 0;  // the texture slot

  bool FromJson(const nlohmann::json& json);
};

// Changes a material for one use, and says where the pass draws and what it reads.
struct WPMaterialPass : WPMaterialValues {
  std::string target;
  std::vector<WPMaterialPassBindItem> bind;

  bool FromJson(const nlohmann::json& json);
};

// One drawable pass: the first of a material document.
struct WPMaterial : WPMaterialValues {
  std::string blending = "normal";
  std::string cullmode = "nocull";
  std::string depthtest = "disabled";
  std::string depthwrite = "disabled";
  std::string alphawriting = "default";
  std::string shader;
  bool skinning = false;  // drawn with a puppet's bones

  // False when the document has no pass with a shader.
  bool FromJson(const nlohmann::json& json);
};

}  // namespace zadaradud::wpscene
