#include "Scene/Parse/Materials/LoadMaterial.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <set>
#include <string_view>

#include "Fs/VFS.h"
#include "Runtime/Events/AudioResponse.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/Materials/LayerTextureRef.h"
#include "Scene/Parse/Materials/MaterialCombos.h"
#include "Scene/Parse/Materials/MaterialConstants.h"
#include "Scene/Parse/Materials/MaterialProgram.h"
#include "Scene/Parse/Materials/ParseSceneBlendMode.h"
#include "Scene/Parse/Materials/RememberShadowMaterial.h"
#include "Scene/Parse/Materials/UserTextures.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/Shaders/ShaderTexts.h"
#include "Scene/Parse/Textures/RuntimeImageSource.h"
#include "Scene/Parse/wpscene/WPMaterial.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"
#include "Scene/TextureUniforms.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

struct TextureNames {
  std::vector<std::string> names;        // one per slot
  std::vector<std::string> systemNames;  // of the artwork that could take the place of a layer's picture
};

std::string ReadShaderFile(const fs::VFS& vfs, const std::string& path) {
  if (auto text = ReadShaderText(vfs, path)) return *std::move(text);
  vfs.Open(path);  // tells the log, and whoever lists what is missing
  return {};
}

// Empty when a stage has no source.
std::vector<WPShaderUnit> ReadStages(const fs::VFS& vfs, const std::string& shader,
                                     const MaterialLoadOptions& options) {
  std::string vertex = options.vertexSource, fragment = options.fragmentSource;
  if (vertex.empty() || fragment.empty()) {
    const std::string path = "/assets/shaders/" + shader;
    vertex = ReadShaderFile(vfs, path + ".vert");
    fragment = ReadShaderFile(vfs, path + ".frag");
  }
  if (vertex.empty() || fragment.empty()) {
    ZLOG_ERROR("shader '%s' is missing its source files", shader.c_str());
    return {};
  }
  return {{ShaderType::Vertex, std::move(vertex), {}}, {ShaderType::Fragment, std::move(fragment), {}}};
}

TextureNames ChooseTextures(ParseContext& ctx, const wpscene::WPMaterial& record, const MaterialLoadOptions& options) {
  TextureNames chosen{record.textures, std::vector<std::string>(record.textures.size())};

  // Artwork doesn't replace the picture of a layer; the material remembers what it could have shown.
  std::vector<wpscene::WPUserTexture> userTextures = record.usertextures;
  for (std::size_t slot = 0; slot < std::min(userTextures.size(), chosen.names.size()); ++slot) {
    if (!wpscene::IsSystemUserTexture(userTextures[slot]) || chosen.names[slot].empty()) continue;
    const auto resolution = ResolveLayerTextureName(chosen.names[slot], LayerIndexOfThisBuild(), ctx.vfs);
    if (!resolution.namesLayer || !resolution.error.empty()) continue;
    chosen.systemNames[slot] = userTextures[slot].name;
    userTextures[slot] = {};
  }

  SceneRuntimeContext* const runtime = ctx.scene->runtime.get();
  ApplySystemUserTextures(chosen.names, userTextures, runtime ? &runtime->properties->projectProperties() : nullptr,
                          dynamic_cast<RuntimeImageSource*>(ctx.scene->imageSource.get()));
  if (runtime)
    for (const wpscene::WPUserTexture& texture : record.usertextures)
      if (const auto property = UserTexturePropertyName(texture); !property.empty())
        runtime->properties->NoteLoadOnlyProperty(property);

  if (!options.firstTexture.empty()) {
    if (chosen.names.empty()) chosen.names.emplace_back();
    chosen.names[0] = options.firstTexture;
    if (!chosen.systemNames.empty()) chosen.systemNames[0].clear();
  }
  if (chosen.names.size() > kTextureSlots) chosen.names.resize(kTextureSlots);
  return chosen;
}

// Compiles until the textures that the shader has by default fill no more slots: each of them may change the program.
bool SettleProgram(ParseContext& ctx, const wpscene::WPMaterial& record, const MaterialLoadOptions& options,
                   const ShaderTextMap& combos, MaterialProgram& program) {
  constexpr int kMostRounds = 8;
  const bool blends = record.combos.contains("BLENDMODE");
  for (int round = 0; round < kMostRounds; ++round) {
    if (!SetUpMaterialProgram(ctx, record, options, combos, program)) return false;
    bool filled = false;
    for (const auto& [slot, name] : program.info.defaultTextures) {
      if (slot < 0 || slot >= static_cast<std::int32_t>(kTextureSlots)) continue;
      const auto index = static_cast<std::size_t>(slot);
      if (index >= program.slots.size()) program.slots.resize(index + 1);
      ClassifiedTexture& texture = program.slots[index].texture;
      if (!texture.name.empty()) continue;
      texture = ClassifyTexture(ctx, name, record.shader, blends);
      filled |= !texture.name.empty();
    }
    if (!filled) return true;
  }
  ZLOG_ERROR("shader '%s' never settled its default textures", record.shader.c_str());
  return false;
}

// A program with fog is compiled once more for the kinds of fog that the scene has.
bool AddFog(ParseContext& ctx, const wpscene::WPMaterial& record, const MaterialLoadOptions& options,
            ShaderTextMap combos, MaterialProgram& program) {
  const Scene& scene = *ctx.scene;
  if (!scene.fogDistanceEnabled && !scene.fogHeightEnabled) return true;
  if (!ComboIsOn(program.info.combos, "FOG")) return true;
  if (options.deferFog) {
    program.info.fogDeferred = true;
    return true;
  }
  if (scene.fogDistanceEnabled) combos["FOG_DIST"] = "1";
  if (scene.fogHeightEnabled) combos["FOG_HEIGHT"] = "1";
  combos["FOG_COMPUTED"] = "1";
  return SetUpMaterialProgram(ctx, record, options, std::move(combos), program);
}

std::set<std::uint32_t> SampledSlots(const MaterialProgram& program) {
  std::set<std::uint32_t> slots;
  for (const WPShaderUnit& unit : program.units) slots.insert(unit.info.active.begin(), unit.info.active.end());
  return slots;
}

// Tells the shader the size of a texture: as stored, and of the picture in it.
void SetTextureSize(ShaderValueMap& constants, std::size_t slot, const Vector2f& stored, const Vector2f& picture) {
  const TextureUniformNames& names = TextureUniforms(slot);
  constants[names.resolution] = {stored.x(), stored.y(), picture.x(), picture.y()};
  if (picture.x() != 0 && picture.y() != 0)
    constants[names.texel] = {1 / picture.x(), 1 / picture.y(), picture.x(), picture.y()};
}

const ImageHeader& UseFileTexture(ParseContext& ctx, const std::string& name) {
  const ImageHeader& header = TextureHeaderOf(ctx, name);
  RegisterFileTexture(ctx, name, header);
  return header;
}

void BindSlot(ParseContext& ctx, std::size_t slot, const ClassifiedTexture& texture, bool sampled,
              SceneMaterial& material, LoadedMaterial& loaded) {
  if (texture.name.starts_with(kLinkPrefix)) {
    loaded.targetBindings.emplace_back(slot, texture.name);
  } else if (texture.isRenderTarget) {
    const SceneRenderTarget* const target = ctx.scene->FindRenderTarget(texture.name);
    if (!target) return;
    loaded.targetBindings.emplace_back(slot, ctx.scene->ResolveRenderTargetName(texture.name));
    const Vector2f size{static_cast<float>(target->width), static_cast<float>(target->height)};
    SetTextureSize(material.constants, slot, size, size);
  } else if (sampled) {
    const ImageHeader& header = UseFileTexture(ctx, texture.name);
    const TextureGeometry geometry = TextureGeometryOf(header);
    SetTextureSize(material.constants, slot, geometry.size, geometry.pictureSize);
    material.spriteAnimated |= header.isSpriteSheet && !header.sprite.frames.empty();
  }
}

// Leaves a name in exactly those slots that the program samples and that have something to show.
void BindTextures(ParseContext& ctx, std::vector<MaterialSlot>& slots, const std::set<std::uint32_t>& sampled,
                  SceneMaterial& material, LoadedMaterial& loaded) {
  for (std::size_t slot = 0; slot < slots.size(); ++slot) {
    ClassifiedTexture& texture = slots[slot].texture;
    if (texture.name.empty()) continue;
    const bool isSampled = sampled.contains(static_cast<std::uint32_t>(slot));
    BindSlot(ctx, slot, texture, isSampled, material, loaded);
    if (!isSampled)
      texture = {};
    else if (texture.name.starts_with(kLinkPrefix))
      ctx.linkedLayers.insert(LayerOfLink(texture.name));
  }
  // A texture that was named in vain stays unbound.
  for (const std::uint32_t slot : sampled) {
    if (slot >= kTextureSlots) break;
    if (slot >= slots.size()) slots.resize(slot + 1);
    if (!slots[slot].texture.name.empty() || slots[slot].named) continue;
    slots[slot].texture = {std::string(kUnboundTexture), true, false};
    UseFileTexture(ctx, slots[slot].texture.name);
    SetTextureSize(material.constants, slot, {2, 2}, {2, 2});
  }
}

void SetTextures(const std::vector<MaterialSlot>& slots, const std::vector<std::string>& systemNames,
                 SceneMaterial& material) {
  material.textures.clear();
  for (const MaterialSlot& slot : slots) material.textures.push_back(slot.texture.name);
  material.systemTextures.clear();
  for (std::size_t slot = 0; slot < std::min(systemNames.size(), slots.size()); ++slot) {
    if (systemNames[slot].empty() || material.textures[slot].empty()) continue;
    material.systemTextures.resize(slots.size());
    material.systemTextures[slot] = systemNames[slot];
  }
}

void SetState(const wpscene::WPMaterial& record, BlendMode blendMode, SceneMaterial& material) {
  material.blendMode = blendMode;
  material.cull = record.cullmode == "nocull" ? CullMode::None : CullMode::Back;
  material.depthTest = record.depthtest == "enabled";
  material.depthWrite = record.depthwrite == "enabled";
  material.alphaWriting = record.alphawriting == "enabled"    ? AlphaWriting::Enabled
                          : record.alphawriting == "disabled" ? AlphaWriting::Disabled
                                                              : AlphaWriting::Unset;
}

void SetDefines(const ShaderTextMap& combos, SceneMaterial& material) {
  material.defines.clear();
  for (const auto& [name, value] : combos)
    if (value != "0") material.defines.push_back(name);
}

// Particles play the sheet by the size of its first frame.
void DescribeSpriteSheet(const ImageHeader& sheet, ShaderValueMap& constants) {
  const SpriteFrame& first = sheet.sprite.frames.front();
  constants["g_RenderVar1"] = {first.uAxisX, first.vAxisY, static_cast<float>(sheet.sprite.frames.size()),
                               first.aspect};

  const float width = std::trunc(first.uLength), height = std::trunc(first.vLength);
  if (!sheet.powerOfTwo || !(width >= 1) || !(height >= 1) || std::isinf(width) || std::isinf(height)) return;
  const auto size = constants.find(TextureUniforms(0).resolution);
  if (size == constants.end() || size->second.size() < 4) return;
  // Whole frames only: what is left over at the right and at the bottom belongs to none.
  ShaderValue& value = size->second;
  value[2] -= std::fmod(value[2], width);
  value[3] -= std::fmod(value[3], height);
}

// Where the program plays a sheet and finds another picture, which the user chose, that is shown whole. The frame of a
// sheet takes the place of these.
void ShowWholePicture(ShaderValueMap& constants) {
  const TextureUniformNames& names = TextureUniforms(0);
  constants[names.rotation] = {1, 0, 0, 1};
  constants[names.translation] = {0, 0};
}

}  // namespace

bool LoadMaterial(ParseContext& ctx, const wpscene::WPMaterial& record, SceneMaterial& material, LoadedMaterial& loaded,
                  const MaterialLoadOptions& options) {
  if (record.shader.empty()) return false;
  MaterialProgram program;
  program.units = ReadStages(*ctx.vfs, record.shader, options);
  if (program.units.empty()) return false;
  program.shader = std::make_shared<SceneShader>();
  program.shader->name = record.shader;

  const TextureNames textures = ChooseTextures(ctx, record, options);
  const bool blends = record.combos.contains("BLENDMODE");
  for (const std::string& name : textures.names)
    program.slots.push_back({ClassifyTexture(ctx, name, record.shader, blends), !name.empty()});

  const BlendMode blendMode = ParseSceneBlendMode(record.blending);
  const ShaderTextMap combos = MaterialCombos(ctx, record, options, blendMode);
  if (!SettleProgram(ctx, record, options, combos, program)) return false;
  if (!AddFog(ctx, record, options, combos, program)) return false;

  // From here on nothing fails.
  for (const auto& [name, value] : ctx.globalShaderValues) material.constants[name] = value;
  loaded.targetBindings.clear();
  BindTextures(ctx, program.slots, SampledSlots(program), material, loaded);
  program.shader->defaultUniforms = program.info.defaultUniforms;

  material.name = record.shader;
  material.shader = program.shader;
  SetTextures(program.slots, textures.systemNames, material);
  SetState(record, blendMode, material);
  SetDefines(program.info.combos, material);
  LoadMaterialConstantShaderValues(material, record, program.info);
  if (program.spriteSheet) DescribeSpriteSheet(*program.spriteSheet, material.constants);
  if (ComboIsOn(program.info.combos, "SPRITESHEET")) ShowWholePicture(material.constants);

  if (ctx.scene->runtime && ComboIsOn(program.info.combos, "AUDIOPROCESSING"))
    ctx.scene->runtime->audio->MarkSceneRequiresAudioResponse();
  loaded.info = std::move(program.info);
  if (ctx.shadowsActive && !ctx.buildingShadowVariant) RememberShadowMaterial(ctx, record, options, material, loaded);
  return true;
}

}  // namespace zadaradud
