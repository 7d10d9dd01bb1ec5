// What the engine hands to the shader translator for one program, and what comes back.
#pragma once

#include <cstdint>
#include <memory>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <vector>

#include "Shader/WPShaderInfo.h"

namespace zadaradud::shader {

struct TranslatorShaderStageSource {
  ShaderType kind = ShaderType::Vertex;
  std::string source;
};

struct TranslatorShaderTextureInfo {
  std::uint32_t slot = 0;
  bool present = false;
  bool enabled = false;
  std::string format = "unknown";  // or "r8", "rg8", "rgba8"
  bool compo1 = false, compo2 = false, compo3 = false, compo4 = false;
  std::int32_t videoPlanes = 0;  // 1: a picture in two planes
  std::optional<std::uint32_t> sampleCount;
};

struct TranslatorShaderProperty {
  std::string name;
  std::string kind;
  nlohmann::json value;
};

struct TranslatorShaderRequest {
  std::string shaderName;
  std::string sceneId;
  bool cacheEnabled = false;
  std::vector<TranslatorShaderStageSource> stages;
  ShaderTextMap combos;
  std::vector<TranslatorShaderTextureInfo> textures;
  std::vector<TranslatorShaderProperty> properties;
  std::shared_ptr<const WPPointGeometryShader> pointGeometry;
};

struct TranslatorShaderMetalBinding {
  std::string name;
  std::uint32_t set = 0;
  std::uint32_t binding = 0;
  std::uint32_t slotKind = 0;  // 0 buffer, 1 texture, 2 sampler
  std::uint32_t slot = 0;
};

struct TranslatorShaderMetalStage {
  ShaderType kind = ShaderType::Vertex;
  std::string source;
  std::string entryPoint;
  std::string languageVersion;
  std::vector<TranslatorShaderMetalBinding> bindings;
  bool clipSpaceYFlipped = false;
  bool clipSpaceDepthRemapped = false;
  bool textureOriginFlipped = false;
  std::vector<std::uint32_t> spirv;
};

struct TranslatorShaderOutput {
  WPShaderInfo info;
  WPPreprocessorInfo vertexInfo;
  WPPreprocessorInfo fragmentInfo;
  std::string metadata;  // the translator's documents, as text
  std::string reflection;
  std::string diagnostics;
  std::string programKey;
  std::vector<TranslatorShaderMetalStage> stages;
};

}  // namespace zadaradud::shader
