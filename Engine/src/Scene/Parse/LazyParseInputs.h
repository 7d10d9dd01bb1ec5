#pragma once

#include "Scene/Parse/Layers/LayerObjectIndex.h"
#include "Scene/Parse/wpscene/WPSceneGeneral.h"
#include "Shader/ShaderValue.h"

namespace zadaradud {

// What loading a scene leaves behind, so that pieces of it can be built while it runs.
struct LazyParseInputs {
  ShaderValueMap globalShaderValues;
  LayerObjectIndex layerIndex;
  bool orthographic = true;
  bool orthographicSized = true;
  bool legacyScene = true;
  bool getEffectUsed = false;
  bool multisampledModels = false;
  wpscene::WPSceneGeneral general;
};

}  // namespace zadaradud
