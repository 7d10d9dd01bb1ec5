// The materials of a puppet that is drawn in parts, in the order in which GenPuppetMesh makes its submeshes.
#include <algorithm>
#include <string>
#include <utility>

#include "Runtime/Bindings/MaterialTint.h"
#include "Scene/Parse/Effects/BuildEffect.h"
#include "Scene/Parse/Effects/EffectBuffers.h"
#include "Scene/Parse/Layers/ImageLayer.h"
#include "Scene/Parse/Layers/ImagePuppet.h"
#include "Scene/Parse/Materials/DrivenMaterialConstants.h"
#include "Scene/Parse/Models/MdlMesh.h"
#include "Scene/Parse/Models/ModelMaterials.h"
#include "Scene/Parse/Models/WPMdlParser.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/PuppetParts.h"
#include "Scene/Scene.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using wpscene::WPMaterial;

constexpr const char* kWholeVertex =
    "attribute vec3 a_Position;\nattribute vec2 a_TexCoord;\nvarying vec2 v_TexCoord;\nvoid main() {\n"
    "  gl_Position = vec4(a_Position.xy, 0.0, 1.0);\n  v_TexCoord = a_TexCoord;\n}\n";
constexpr const char* kMultiplyFragment =
    "uniform sampler2D g_Texture0;\nvarying vec2 v_TexCoord;\nvoid main() {\n"
    "  gl_FragColor = vec4(texSample2D(g_Texture0, v_TexCoord).r, 0.0, 0.0, 1.0);\n}\n";

// Blended over nothing, the colours are weighed with their opacity.
constexpr const char* kPartsFragment =
    "uniform sampler2D g_Texture0;\nuniform float g_Alpha;\nvarying vec2 v_TexCoord;\nvoid main() {\n"
    "  vec4 parts = texSample2D(g_Texture0, v_TexCoord);\n"
    "  gl_FragColor = vec4(parts.rgb / max(parts.a, 0.0001), parts.a * g_Alpha);\n}\n";

// Half as large as the scene's picture. All puppets of the scene take turns with it.
void AddMaskTarget(ParseContext& ctx, const char* name) {
  Scene& scene = *ctx.scene;
  const SceneRenderTarget* const output = scene.FindRenderTarget(kOutputTarget);
  SceneRenderTarget target;
  target.width = std::max((output ? output->width : ctx.canvasWidth) / 2, 1);
  target.height = std::max((output ? output->height : ctx.canvasHeight) / 2, 1);
  target.clearOnFirstUse = target.screenBound = target.screenRoot = true;
  target.scale = 0.5;
  target.format = scene.hdr ? TextureFormat::Rgba16f : TextureFormat::Rgba8;
  scene.renderTargets.insert_or_assign(name, std::move(target));
}

WPMaterial MaskMaterial(std::string shader, std::vector<std::string> textures) {
  WPMaterial record;
  record.blending = "translucent";
  record.shader = std::move(shader);
  record.textures = std::move(textures);
  return record;
}

std::string FirstTextureOf(const WPMaterial& record) { return record.textures.empty() ? "" : record.textures.front(); }

bool ShowsAnotherPicture(const WPMaterial& part, const wpscene::WPImageObject& layer) {
  const std::string picture = FirstTextureOf(part);
  return !picture.empty() && picture != layer.filePicture;
}

void TakePicture(WPMaterial& record, const WPMaterial& source) {
  record.textures.resize(std::max<std::size_t>(record.textures.size(), 1));
  record.textures.front() = FirstTextureOf(source);
  record.usertextures.resize(std::max<std::size_t>(record.usertextures.size(), 1));
  record.usertextures.front() = source.usertextures.empty() ? wpscene::WPUserTexture() : source.usertextures.front();
}

class SlotLoader {
 public:
  // With an input, the parts show that in place of the layer's picture, by the material of the puppet's pass.
  SlotLoader(ParseContext& ctx, ImageLayer& layer, SceneMesh& mesh, std::string input)
      : ctx_(ctx), object_(layer.object), puppet_(*layer.puppet), mesh_(mesh), input_(std::move(input)) {}

  bool AddMesh(const WPMdl::Mesh& mesh) {
    if (mesh.positions.empty()) return true;
    std::optional<WPMaterial> record = ReadPuppetMaterial(*ctx_.vfs, mesh.material);
    if (!record) {
      ZLOG_ERROR("puppet mesh names no usable material ('%s')", mesh.material.c_str());
      return false;
    }
    const bool showsLayersPicture = !ShowsAnotherPicture(*record, object_);
    if (showsLayersPicture) record->MergePass(object_.materialChanges);
    readsInput_ = !input_.empty() && showsLayersPicture;
    if (!input_.empty()) record = PassMaterial(*record);
    if (!AddBent(*record)) return false;
    if (!mesh.masks.empty()) AddMaskTarget(ctx_, kPuppetMaskTarget);
    const WPMaterial& picture = FirstTextureOf(*record).empty() ? object_.material : *record;
    for (std::size_t i = 0; i < mesh.masks.size(); ++i)
      if (!AddMask(mesh, static_cast<std::int32_t>(i), picture) || !AddClipped(*record)) return false;
    return true;
  }

  // What shows all of them as one picture.
  bool AddWhole() {
    SceneMaterial* const material = Add(MaskMaterial("puppet_parts", {std::string(kOutputTarget)}),
                                        {.vertexSource = kWholeVertex, .fragmentSource = kPartsFragment});
    if (!material) return false;
    material->name = "puppet parts";
    material->textures = {kPuppetPartsTarget};
    SetMaterialAlpha(*material, puppet_.opacity);
    puppet_.fading = {mesh_.materials.back()};
    return true;
  }

 private:
  // The masks around it first. Each but the first is painted apart, and multiplied with those before it.
  bool AddMask(const WPMdl::Mesh& mesh, std::int32_t index, const WPMaterial& picture) {
    std::vector<std::int32_t> chain = WPMdlParser::MaskChain(mesh, index);
    chain.push_back(index);
    for (std::size_t i = 0; i < chain.size(); ++i) {
      const WPMdl::Mesh::MaskBlock& mask = mesh.masks[chain[i]];
      WPMaterial record = MaskMaterial("clippingmaskimage4", {"", mask.name});
      TakePicture(record, picture);
      SceneMaterial* const painter = AddBent(std::move(record));
      if (!painter) return false;
      const bool inverted = (mask.tag & 2) != 0;
      painter->constants["g_RenderVar0"] = {inverted ? 1.0f : 0.0f, 0, 0, 0};
      if (i > 0 && !AddMultiplication()) return false;
    }
    return true;
  }

  bool AddMultiplication() {
    AddMaskTarget(ctx_, kNextPuppetMaskTarget);
    SceneMaterial* const material = Add(MaskMaterial("puppet_mask_multiply", {kNextPuppetMaskTarget}),
                                        {.vertexSource = kWholeVertex, .fragmentSource = kMultiplyFragment});
    if (!material) return false;
    material->name = "puppet mask multiply";
    material->blendMode = BlendMode::Multiply;
    return true;
  }

  bool AddClipped(WPMaterial record) {
    constexpr std::size_t kMaskSlot = 8;
    record.combos["CLIPPINGTARGET"] = record.combos["CLIPPINGUVS"] = 1;
    record.textures.resize(std::max(record.textures.size(), kMaskSlot + 1));
    record.textures[kMaskSlot] = kPuppetMaskTarget;
    return AddBent(std::move(record)) != nullptr;
  }

  WPMaterial PassMaterial(const WPMaterial& part) const {
    WPMaterial record = *puppet_.passMaterial;
    if (record.textures.empty()) record.textures.emplace_back();
    if (!readsInput_) TakePicture(record, part);
    return record;
  }

  SceneMaterial* AddBent(WPMaterial record) {
    WPMdlParser::AddPuppetMatInfo(record, puppet_.model, 0);
    SceneMaterial* const material = Add(std::move(record), {.firstTexture = readsInput_ ? input_ : ""});
    if (!material) return nullptr;
    // What the effects made has the layer's colour and opacity already.
    if (readsInput_)
      SetNeutralTint(*material);
    else
      SetLayerTint(ctx_, *material, object_);
    material->hardPixels = object_.nointerpolation;
    if (object_.colorBlendMode == kAdditiveBlending) material->blendMode = BlendMode::Additive;
    return material;
  }

  SceneMaterial* Add(WPMaterial record, const MaterialLoadOptions& options) {
    PuppetSlot slot{.record = std::move(record), .readsInput = readsInput_};
    SceneMaterial material;
    if (!LoadMaterial(ctx_, slot.record, material, slot.loaded, options)) return nullptr;
    puppet_.slots.push_back(std::move(slot));
    mesh_.AddMaterial(std::move(material));
    return mesh_.materials.back().get();
  }

  ParseContext& ctx_;
  const wpscene::WPImageObject& object_;
  ImagePuppet& puppet_;
  SceneMesh& mesh_;
  const std::string input_;
  bool readsInput_ = false;  // the mesh whose materials are being made
};

std::shared_ptr<SceneMesh> LoadParts(ParseContext& ctx, ImageLayer& layer, std::string input) {
  ImagePuppet& puppet = *layer.puppet;
  auto mesh = std::make_shared<SceneMesh>(MeshUpdate::Static);
  SlotLoader loader(ctx, layer, *mesh, std::move(input));
  const auto add = [&loader](const WPMdl::Mesh& each) { return loader.AddMesh(each); };
  if (std::ranges::all_of(puppet.model.meshes, add) && !puppet.slots.empty() &&
      (!puppet.fadesAsOne || loader.AddWhole())) {
    WPMdlParser::GenPuppetMesh(*mesh, puppet.model, true);
    if (puppet.fadesAsOne) AddWholeQuad(*mesh, kPuppetPartsTarget);
  } else {
    puppet.slots.clear();
    mesh->materials.clear();
    GenPlainPuppetMesh(*mesh, puppet.model);
  }
  return mesh;
}

}  // namespace

std::shared_ptr<SceneMesh> LoadPuppetSlots(ParseContext& ctx, ImageLayer& layer) {
  std::shared_ptr<SceneMesh> mesh = LoadParts(ctx, layer, {});
  // The one material that draws all of it then has the opacity.
  if (layer.puppet->slots.empty() && layer.puppet->fadesAsOne) layer.object.alpha = layer.puppet->opacity;
  return mesh;
}

void AddPuppetParts(ParseContext& ctx, ImageLayer& layer, const EffectOwner& owner, SceneNode& pass,
                    const EffectOptions& options) {
  const auto isPlain = [&](const WPMdl::Mesh& mesh) {
    const std::optional<WPMaterial> record = ReadPuppetMaterial(*ctx.vfs, mesh.material);
    return mesh.masks.empty() && !(record && ShowsAnotherPicture(*record, layer.object));
  };
  if (!layer.puppet->fadesAsOne && std::ranges::all_of(layer.puppet->model.meshes, isPlain)) return;
  const std::shared_ptr<SceneMesh> parts = LoadParts(ctx, layer, PingPong(owner.chainKey).read);
  const std::vector<PuppetSlot>& slots = layer.puppet->slots;
  if (slots.empty()) return;
  owner.chain->FinalMesh().submeshes = parts->submeshes;
  pass.mesh->materials = parts->materials;
  for (std::uint32_t i = 0; i < slots.size(); ++i) {
    const std::shared_ptr<SceneMaterial>& material = parts->materials[i];
    SetPassData(ctx, owner, pass, i, slots[i].loaded, options);
    RegisterDrivenMaterialConstants(ctx, material, slots[i].record, slots[i].loaded.info, owner.name);
    if (!slots[i].readsInput) owner.materials.push_back(material);
  }
}

}  // namespace zadaradud
