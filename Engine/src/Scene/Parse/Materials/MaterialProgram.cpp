#include "Scene/Parse/Materials/MaterialProgram.h"

#include <algorithm>
#include <cstddef>
#include <string>
#include <utility>

#include "Scene/Parse/Materials/CompileAndQueueMetalProgram.h"
#include "Scene/Parse/Materials/LoadMaterial.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/Shaders/TextureFormatCombo.h"
#include "Scene/Parse/wpscene/WPMaterial.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

bool NamesFile(const std::string& name) { return !name.empty() && !NamesRenderTarget(name); }

// Particles play the sheet in their shader; other materials only learn how its texels are stored.
void SetSpriteSheetCombos(ParseContext& ctx, const std::string& shader, MaterialProgram& program,
                          ShaderTextMap& combos) {
  program.spriteSheet = nullptr;
  combos["SPRITESHEET"] = "0";
  combos["SPRITESHEETBLENDNPOT"] = "0";
  if (program.slots.empty() || !NamesFile(program.slots[0].texture.name)) return;
  const ImageHeader& header = TextureHeaderOf(ctx, program.slots[0].texture.name);
  if (!header.isSpriteSheet || header.sprite.frames.empty()) return;

  combos["THICKFORMAT"] = "1";
  if (shader != "genericparticle" && shader != "genericropeparticle") return;
  program.spriteSheet = &header;
  combos["SPRITESHEET"] = "1";
  if (header.powerOfTwo) combos["SPRITESHEETBLENDNPOT"] = "1";
}

void SetTextureFormatCombos(ParseContext& ctx, const std::vector<MaterialSlot>& slots, ShaderTextMap& combos) {
  for (std::size_t slot = 0; slot < std::min(slots.size(), kFormatComboSlots); ++slot)
    if (const std::string& name = slots[slot].texture.name; NamesFile(name))
      shader::ApplyTextureFormatCombo(combos, slot, ShaderFormatCode(TextureHeaderOf(ctx, name)));
}

WPShaderTexInfo DescribeTexture(ParseContext& ctx, const MaterialSlot& slot) {
  WPShaderTexInfo texture{.present = slot.named};
  const std::string& name = slot.texture.name;
  if (name.empty()) return texture;
  texture.sampleCount = 1;
  if (!NamesFile(name)) {
    texture.enabled = true;
    std::ranges::fill(texture.components, true);
    return texture;
  }
  const ImageHeader& header = TextureHeaderOf(ctx, name);
  texture.format = header.format;
  texture.enabled = header.extras.contains("compo1");
  for (int i = 0; texture.enabled && i < 4; ++i) {
    const auto component = header.extras.find("compo" + std::to_string(i + 1));
    texture.components[i] = component != header.extras.end() && component->second.value != 0;
  }
  return texture;
}

}  // namespace

bool SetUpMaterialProgram(ParseContext& ctx, const wpscene::WPMaterial& record, const MaterialLoadOptions& options,
                          ShaderTextMap combos, MaterialProgram& program) {
  if (options.spriteSheet) SetSpriteSheetCombos(ctx, record.shader, program, combos);
  if (options.pointGeometry) combos["GS_ENABLED"] = "1";
  SetTextureFormatCombos(ctx, program.slots, combos);

  program.info = {};
  program.info.combos = std::move(combos);
  program.info.pointGeometry = options.pointGeometry;

  std::vector<WPShaderTexInfo> textures;
  std::vector<std::string> names;
  for (const MaterialSlot& slot : program.slots) {
    textures.push_back(DescribeTexture(ctx, slot));
    names.push_back(slot.texture.name);
  }
  return CompileAndQueueMetalProgram(program.shader, ctx.scene->sceneId, program.units, *ctx.vfs, program.info,
                                     textures, std::move(names));
}

}  // namespace zadaradud
