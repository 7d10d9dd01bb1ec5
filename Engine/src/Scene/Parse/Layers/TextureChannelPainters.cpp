#include <algorithm>
#include <utility>

#include "Scene/Parse/Effects/BuildEffect.h"
#include "Scene/Parse/Layers/ImageLayer.h"
#include "Scene/Parse/Layers/ImagePuppet.h"
#include "Scene/Parse/Materials/MaterialTextures.h"
#include "Scene/Parse/Models/ModelMaterials.h"
#include "Scene/Parse/Models/WPMdlParser.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

constexpr std::uint32_t kChannels = 256;

struct PainterMaterial {
  SceneMaterial material;
  LoadedMaterial loaded;
  std::size_t channels = 0;  // that its shader has room for
};

std::optional<PainterMaterial> LoadPainterMaterial(ParseContext& ctx, const WPMdl::Mesh& mesh, std::size_t animated) {
  std::uint32_t last = 0;
  for (const auto& indices : mesh.blendIndices) last = std::max(last, indices[0]);
  if (last >= kChannels) {
    ZLOG_ERROR("texture channel mesh '%s' names channel %u; it is not painted", mesh.material.c_str(), last);
    return std::nullopt;
  }
  std::optional<wpscene::WPMaterial> record = ReadPuppetMaterial(*ctx.vfs, mesh.material);
  if (!record) return std::nullopt;
  std::int32_t& rows = record->combos["BLENDROWCOUNT"];
  rows = std::max(rows, static_cast<std::int32_t>((std::max<std::size_t>(animated, last + 1) + 3) / 4));

  // The weights fill the shader's array: the renderer would spread fewer over all its rows.
  constexpr std::int32_t kMostRows = 4096;  // that a block of uniforms holds
  PainterMaterial painter{.channels = std::size_t{4} * std::min(rows, kMostRows)};
  if (LoadMaterial(ctx, *record, painter.material, painter.loaded)) return painter;
  ZLOG_ERROR("texture channel material '%s' cannot be loaded", mesh.material.c_str());
  return std::nullopt;
}

}  // namespace

void AddTextureChannelPainters(ParseContext& ctx, const ImageLayer& layer, const EffectOwner& owner,
                               const std::string& texture, const WPPuppetLayer& puppet) {
  if (layer.puppet->animatedChannels == 0 || texture.empty() || NamesRenderTarget(texture)) return;
  const Vector2f pictureSize = TextureGeometryOf(TextureHeaderOf(ctx, texture)).pictureSize;
  if (!(pictureSize.x() > 0 && pictureSize.y() > 0)) return;

  for (const WPMdl::Mesh& patches : layer.puppet->channelMeshes) {
    if (patches.positions.empty()) continue;  // the renderer would refuse the scene
    std::optional<PainterMaterial> painter = LoadPainterMaterial(ctx, patches, layer.puppet->animatedChannels);
    if (!painter) continue;
    SetLayerTint(ctx, painter->material, layer.object);
    painter->material.hardPixels = layer.object.nointerpolation;
    const auto mesh = std::make_shared<SceneMesh>(MeshUpdate::Static);
    WPMdlParser::GenTextureChannelMesh(mesh->submeshes->emplace_back(), patches, pictureSize,
                                       QuadHalfExtents(layer.size) * 2.0f);
    mesh->AddMaterial(std::move(painter->material));
    owner.materials.push_back(mesh->FirstMaterial());

    const auto node = std::make_shared<SceneNode>(owner.node->name + " texture channels");
    node->AddMesh(mesh);
    node->SetCamera(owner.chainKey);
    node->renderOverride = Matrix4d::Identity();
    node->visible = false;  // until one of its channels has weight
    if (ctx.shaderValueUpdater) {
      WPShaderValueData data;
      data.textureBindings.assign(painter->loaded.targetBindings.begin(), painter->loaded.targetBindings.end());
      ctx.shaderValueUpdater->SetNodeData(node.get(), data);
      ctx.shaderValueUpdater->RegisterPuppetTextureChannels(puppet, owner.node.get(), node.get(), painter->channels);
    }
    owner.chain->extraNodes.push_back(node);
  }
}

}  // namespace zadaradud
