// The program of a material while it is loaded: compiled anew as long as the shader's default textures fill slots.
#pragma once

#include <memory>
#include <vector>

#include "Scene/Image.h"
#include "Scene/Parse/Materials/MaterialTextures.h"
#include "Scene/SceneMaterial.h"
#include "Shader/WPShaderInfo.h"

namespace zadaradud {

namespace wpscene {
struct WPMaterial;
}
struct MaterialLoadOptions;
struct ParseContext;

struct MaterialSlot {
  ClassifiedTexture texture;
  bool named = false;  // by the material, whether or not there is such a texture
};

struct MaterialProgram {
  std::shared_ptr<SceneShader> shader;
  std::vector<WPShaderUnit> units;           // a stage that can't be translated gets the source of the fallback shader
  std::vector<MaterialSlot> slots;           // at most kTextureSlots
  WPShaderInfo info;                         // of the last compile
  const ImageHeader* spriteSheet = nullptr;  // that the program plays from slot 0; the context owns it
};

// Compiles the program for its textures and these combos, and queues it for FlushPendingMetalTranslations in place of
// what it had queued before. False when not even the fallback shader could be translated.
bool SetUpMaterialProgram(ParseContext& ctx, const wpscene::WPMaterial& record, const MaterialLoadOptions& options,
                          ShaderTextMap combos, MaterialProgram& program);

}  // namespace zadaradud
