#pragma once

#include "Scene/SceneMaterial.h"
#include "Shader/WPShaderInfo.h"

namespace zadaradud {

namespace wpscene {
struct WPMaterial;
}
struct MaterialLoadOptions;
struct ParseContext;

// What a material's shader is compiled for: the record's own combos, and over them those that the scene, its lights and
// the builder call for.
ShaderTextMap MaterialCombos(const ParseContext& ctx, const wpscene::WPMaterial& record,
                             const MaterialLoadOptions& options, BlendMode blendMode);

// Whether a program has the combo with another value than "0".
inline bool ComboIsOn(const ShaderTextMap& combos, std::string_view name) {
  const auto combo = combos.find(name);
  return combo != combos.end() && combo->second != "0";
}

}  // namespace zadaradud
