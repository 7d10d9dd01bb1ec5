#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Shader/ShaderValue.h"
#include "Utils/Linalg.h"

namespace zadaradud {

struct SceneMetalProgram;
struct ShadowMaterialVariants;

enum class BlendMode : std::int32_t {
  None = 0,
  Translucent = 1,
  Additive = 2,
  Normal = 3,
  AlphaToCoverage = 4,
  Multiply = 5,
};

enum class CullMode : std::int32_t { None = 0, Back = 1, Front = 2 };
enum class AlphaWriting : std::uint8_t { Unset = 0, Enabled = 1, Disabled = 2 };

// The program of a material, shared by every copy of the material.
struct SceneShader {
  std::string name;
  ShaderValueMap defaultUniforms;
  std::optional<std::string> programKey;                  // where the program caches know it
  std::shared_ptr<const SceneMetalProgram> metalProgram;  // replaced as a whole when a translation is installed
};

// How a surface is drawn. A copy owns its textures and constants and shares the program.
// Holders of a shared material see what is assigned to it.
struct SceneMaterial {
  std::string name;                         // the shader's; "composelayer" marks passes that read the background
  std::vector<std::string> textures;        // one name per slot: file, runtime image, target or alias; "" is unbound
  std::vector<std::string> systemTextures;  // per slot the system picture that stands in for the layer; may be short
  std::vector<std::string> defines;         // sorted names of the combos that are not "0"
  bool spriteAnimated = false;              // some texture is a sprite sheet with frames
  bool hardPixels = false;  // shows the first texture enlarged without smoothing, whatever that asks for
  std::shared_ptr<SceneShader> shader;
  ShaderValueMap constants;

  BlendMode blendMode = BlendMode::Normal;
  bool depthTest = false;
  bool depthWrite = false;
  CullMode cull = CullMode::None;
  AlphaWriting alphaWriting = AlphaWriting::Unset;

  Vector3f tint{1, 1, 1};     // the layer's colour while the scene runs
  float brightness = 1;       // multiplies the tint
  bool ownUserAlpha = false;  // "g_UserAlpha" is the material's own and does not follow the layer

  std::shared_ptr<ShadowMaterialVariants> shadowVariants;  // null unless a slot samples the shadow atlas
};

}  // namespace zadaradud
