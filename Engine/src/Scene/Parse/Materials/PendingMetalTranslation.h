#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Shader/TranslatorShader.h"
#include "Shader/WPShaderInfo.h"

namespace zadaradud {

struct SceneShader;

// A program that a material's loading translated, waiting to be installed into its shader once the scene is built.
struct PendingMetalTranslation {
  std::shared_ptr<SceneShader> shader;
  std::string shaderName;
  std::string sceneId;
  std::vector<WPShaderUnit> units;  // as compiled, with the sources of a fallback where one was needed
  WPShaderInfo info;                // as handed to the compile
  std::vector<WPShaderTexInfo> textures;
  std::vector<std::string> textureNames;  // of every slot
  std::shared_ptr<const shader::TranslatorShaderOutput> output;
  std::map<std::string, std::optional<std::string>, std::less<>> includes;  // every include that was read
};

}  // namespace zadaradud
