#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "Scene/TextureFormat.h"
#include "Shader/ShaderValue.h"

namespace zadaradud {

enum class ShaderType : std::int32_t { Vertex = 0, Fragment = 2 };

using ShaderTextMap = std::map<std::string, std::string, std::less<>>;

// What is known of one stage besides its source.
struct WPPreprocessorInfo {
  ShaderTextMap input;
  ShaderTextMap output;
  std::set<std::uint32_t> active;  // the texture slots that the stage samples; known of the fragment stage only
};

// One stage of a program in the dialect of the wallpapers.
struct WPShaderUnit {
  ShaderType kind = ShaderType::Vertex;
  std::string source;
  WPPreprocessorInfo info;
};

// What a shader is told about one of its texture slots; the slot is the record's place in its list.
struct WPShaderTexInfo {
  bool present = false;
  bool enabled = false;
  TextureFormat format = TextureFormat::Rgba8;
  bool components[4] = {};  // "compo1" to "compo4" of the texture
  std::optional<std::uint32_t> sampleCount;
};

// A stage that turns points into the triangles of a rope or a trail.
struct WPPointGeometryShader {
  std::string source;
  std::uint32_t maxVertices = 0;
  std::string outputIndexAttribute;
};

// What a compiled program says of itself, and what it was compiled with.
struct WPShaderInfo {
  std::shared_ptr<const WPPointGeometryShader> pointGeometry;  // null when the program has none
  ShaderTextMap combos;
  ShaderValueMap defaultUniforms;
  ShaderTextMap aliases;                                              // what materials call a uniform, and its name
  std::set<std::string, std::less<>> radianAliases;                   // those converted from radians to degrees
  std::vector<std::pair<std::int32_t, std::string>> defaultTextures;  // slot and path, in the order declared
  bool fogDeferred = false;                                           // the layer draws its fog in a pass of its own
};

}  // namespace zadaradud
