// An effect of a layer: the effect's file, merged with what the layer says of it.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

#include "Scene/Parse/wpscene/WPMaterial.h"

namespace zadaradud::fs {
class VFS;
}

namespace zadaradud::wpscene {

// A buffer that the effect draws into. Sizes of 0 are not given.
struct WPEffectFbo {
  std::string name;
  std::string format;
  std::uint32_t scale = 1;
  std::uint32_t width = 0, height = 0, fit = 0;
  bool unique = false;  // not shared with other layers
  bool repeat = false;
  bool hasClear = false;
  std::array<float, 4> clear{};

  bool FromJson(const nlohmann::json& json);
};

struct WPEffectCommand {
  std::string command;  // "copy" or "swap"
  std::string target;
  std::string source;
  std::uint32_t afterPass = 0;  // how many material passes come before it
};

struct WPEffectFunction {
  std::string name;
  std::vector<std::uint32_t> fbos;  // to be cleared
};

struct WPImageEffect {
  std::int32_t id = 0;
  std::string name;
  std::string instanceName;
  bool visible = true;
  nlohmann::json visibleSetting;  // when a user property or a script drives it
  bool visibleScripted = false;
  std::int32_t version = 0;
  std::vector<WPMaterial> materials;  // one per material pass, like the next two
  std::vector<std::string> materialPaths;
  std::vector<WPMaterialPass> passes;
  std::vector<WPEffectCommand> commands;
  std::vector<WPEffectFbo> fbos;
  std::vector<WPEffectFunction> functions;
  std::vector<std::size_t> passIndices;  // where each pass stands in the file

  // Reads the effect as an object lists it, with its file. False when it can't be used; the log says why.
  bool FromJson(const nlohmann::json& json, const fs::VFS& vfs);

  // Reads the effect's file. The combos are the object's, which choose among the file's passes and buffers.
  bool FromFileJson(const nlohmann::json& json, const fs::VFS& vfs, const nlohmann::json& combos);
};

// Appends the effects that an object lists and that can be used.
void ReadMiscEffects(const nlohmann::json& object, const fs::VFS& vfs, std::vector<WPImageEffect>& out);

}  // namespace zadaradud::wpscene
