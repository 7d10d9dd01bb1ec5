#include "Scene/Parse/Layers/ImagePuppet.h"

#include <algorithm>
#include <utility>

#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/Layers/ImageLayer.h"
#include "Scene/Parse/Layers/QuadMesh.h"
#include "Scene/Parse/Models/ModelMaterials.h"
#include "Scene/Parse/Models/MorphImages.h"
#include "Scene/Parse/Models/WPMdlParser.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Scene.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

bool HasBones(const WPMdl& model) { return model.puppet && !model.puppet->bones.empty(); }

bool HasVertices(const WPMdl& model) {
  return std::ranges::any_of(model.meshes, [](const WPMdl::Mesh& mesh) { return !mesh.positions.empty(); });
}

void SetChannelMeshesApart(const fs::VFS& vfs, ImagePuppet& puppet) {
  for (WPMdl::Mesh& mesh : std::exchange(puppet.model.meshes, {})) {
    const std::optional<wpscene::WPMaterial> material = ReadPuppetMaterial(vfs, mesh.material);
    const bool paints = material && material->shader == "puppettexturechannels";
    (paints ? puppet.channelMeshes : puppet.model.meshes).push_back(std::move(mesh));
  }
}

std::size_t CountAnimatedChannels(const WPPuppet& puppet) {
  std::size_t count = 0;
  for (const WPPuppet::Animation& animation : puppet.animations)
    for (std::size_t i = count; i < animation.textureChannels.size(); ++i)
      if (std::ranges::any_of(animation.textureChannels[i], [](float weight) { return weight > 0.001f; }))
        count = i + 1;
  return count;
}

std::optional<ImagePuppet> ReadPuppet(ParseContext& ctx, const std::string& path) {
  ImagePuppet puppet;
  WPMdl& model = puppet.model;
  if (!WPMdlParser::Parse(path, *ctx.vfs, model)) return std::nullopt;
  SetChannelMeshesApart(*ctx.vfs, puppet);
  if (model.meshes.empty() || (!HasBones(model) && !HasVertices(model))) return std::nullopt;
  RegisterPuppetMorphImages(model, ctx.scene->imageSource.get(), path, true);
  if (model.puppet && !puppet.channelMeshes.empty()) puppet.animatedChannels = CountAnimatedChannels(*model.puppet);
  return puppet;
}

// Parts that add their light or blend with what lies behind them need that while they are drawn, as do those that stand
// in the scene's depth.
bool FadesAsOne(const fs::VFS& vfs, const wpscene::WPImageObject& object, const WPMdl& model) {
  const auto blends = [](const wpscene::WPMaterial& material) {
    return material.blending == "translucent" && material.depthtest == "disabled";
  };
  if (object.colorBlendMode != 0 || !blends(object.material)) return false;
  std::size_t parts = 0;
  for (const WPMdl::Mesh& mesh : model.meshes) {
    if (mesh.positions.empty()) continue;
    const std::optional<wpscene::WPMaterial> material = ReadPuppetMaterial(vfs, mesh.material);
    if (!material || !blends(*material)) return false;
    parts += 1 + mesh.masks.size();
  }
  return parts > 1;
}

// The light and the blending with what lies behind need to know where the bones have put the picture.
wpscene::WPMaterial& MoveIntoOwnPass(ImageLayer& layer) {
  wpscene::WPMaterial& own = layer.object.material;
  wpscene::WPMaterial& pass = layer.puppet->passMaterial.emplace(own);
  own.combos["LIGHTING"] = own.combos["REFLECTION"] = 0;
  layer.needsChain = true;
  if (layer.colourBlend && HasBones(layer.puppet->model)) {
    pass.combos["BLENDMODE"] = layer.object.colorBlendMode;
    layer.colourBlend.reset();
  }
  return pass;
}

}  // namespace

void LoadImagePuppet(ParseContext& ctx, ImageLayer& layer) {
  const std::string& path = layer.object.puppet;
  if (path.empty()) return;
  layer.puppet = ReadPuppet(ctx, path);
  if (!layer.puppet) {
    ZLOG_ERROR("layer %d: the puppet '%s' cannot be used", layer.plan.id, path.c_str());
    return;
  }
  layer.puppet->fadesAsOne = FadesAsOne(*ctx.vfs, layer.object, layer.puppet->model);
  const bool direct = !layer.hasEffects() && !layer.keepsChain && layer.puppet->animatedChannels == 0;
  const auto isMasked = [](const WPMdl::Mesh& mesh) { return !mesh.masks.empty(); };
  // Patches are one with the picture before both fade, and masks must not take a faded picture for an open one.
  layer.puppet->fadesLast =
      layer.puppet->fadesAsOne ||
      (!direct && (layer.puppet->animatedChannels != 0 || std::ranges::any_of(layer.puppet->model.meshes, isMasked)));
  if (layer.puppet->fadesLast) layer.puppet->opacity = std::exchange(layer.object.alpha, 1.0f);
  wpscene::WPMaterial& bent = direct ? layer.object.material : MoveIntoOwnPass(layer);
  // A shader with bones and no vertices to go with it would have the whole scene refused.
  if (HasVertices(layer.puppet->model)) WPMdlParser::AddPuppetMatInfo(bent, layer.puppet->model, 0);
}

void GenPlainPuppetMesh(SceneMesh& mesh, const WPMdl& model) {
  WPMdlParser::GenPuppetMesh(mesh, model, false);
  for (SceneMesh::Submesh& submesh : *mesh.submeshes) submesh.materialIndex = 0;
  // A skeleton alone still carries other layers, and the renderer refuses a draw of nothing.
  if (mesh.submeshes->empty()) mesh.submeshes->push_back(MakeQuad(QuadAround({0, 0}), kFullQuadCoordinates));
}

}  // namespace zadaradud
