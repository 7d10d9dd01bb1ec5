#pragma once

#include <vector>

#include "Shader/SceneMetalProgram.h"
#include "Shader/TranslatorShader.h"

namespace zadaradud::shader {

// What the renderer keeps of a translated stage.
SceneMetalStage ToSceneMetalStage(const TranslatorShaderMetalStage& stage);
std::vector<SceneMetalStage> ToSceneMetalStages(const std::vector<TranslatorShaderMetalStage>& stages);

}  // namespace zadaradud::shader
