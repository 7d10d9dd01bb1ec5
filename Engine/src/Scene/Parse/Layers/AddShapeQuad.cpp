#include <algorithm>
#include <array>
#include <memory>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <utility>

#include "Scene/Parse/Effects/UserEffectVisibility.h"
#include "Scene/Parse/Layers/BuildLayers.h"
#include "Scene/Parse/Layers/QuadMesh.h"
#include "Scene/Parse/Materials/DrivenMaterialConstants.h"
#include "Scene/Parse/Materials/LoadMaterial.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/WPShapeObject.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"

namespace zadaradud {
namespace {

using wpscene::WPImageEffect;
using wpscene::WPMaterial;

WPMaterial FirstMaterial(const WPImageEffect& effect) {
  WPMaterial material = effect.materials.front();
  if (!effect.passes.empty()) material.MergePass(effect.passes.front());
  return material;
}

std::optional<WPMaterial> DrawnMaterial(const std::vector<WPImageEffect>& effects) {
  const auto last = std::find_if(effects.rbegin(), effects.rend(), [](const WPImageEffect& effect) {
    return (effect.visible || effect.visibleScripted) && !effect.materials.empty();
  });
  if (last == effects.rend() || last->materials.size() != 1) return std::nullopt;
  WPMaterial material = FirstMaterial(*last);
  material.combos["DIRECTDRAW"] = 1;
  return material;
}

using Corners = std::array<std::array<float, 2>, 4>;  // u and v of "point0" to "point3"

Corners CornersOf(const WPImageEffect& effect) {
  constexpr Corners kWhole{{{0, 1}, {1, 1}, {1, 0}, {0, 0}}};
  if (effect.materials.empty()) return kWhole;
  const WPMaterial material = FirstMaterial(effect);
  Corners corners;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const auto point = material.constantshadervalues.find("point" + std::to_string(i));
    if (point == material.constantshadervalues.end() || point->second.value.size() < 2) return kWhole;
    corners[i] = {point->second.value[0], point->second.value[1]};
  }
  return corners;
}

std::shared_ptr<SceneMesh> MakeShapeMesh(const Corners& corners, std::int32_t canvasHeight) {
  const float side = canvasHeight < 2 ? 1.0f : static_cast<float>(canvasHeight);
  QuadPositions positions{};
  QuadCoordinates coordinates{};
  std::size_t vertex = 0;
  for (const std::size_t corner : {0, 3, 1, 2}) {
    const auto [u, v] = corners[corner];
    positions[vertex * 3] = side * u - side / 2;
    positions[vertex * 3 + 1] = side * (1 - v) - side / 2;
    coordinates[vertex * 2] = u;
    coordinates[vertex * 2 + 1] = v;
    ++vertex;
  }
  return MakeQuadMesh(positions, coordinates, MeshUpdate::Static);
}

}  // namespace

void AddShapeQuad(ParseContext& ctx, const nlohmann::json& object, const EntryPlan& plan) {
  wpscene::WPShapeObject shape;
  if (!shape.FromJson(object, *ctx.vfs)) return;
  ResolveUserEffectVisibility(ctx, shape.effects, plan.name);
  const std::optional<WPMaterial> record = DrawnMaterial(shape.effects);
  SceneMaterial material;
  LoadedMaterial loaded;
  if (!record || !LoadMaterial(ctx, *record, material, loaded)) return;

  SceneNode& node = *ctx.layers.back().node;
  if (material.blendMode == BlendMode::Translucent || material.blendMode == BlendMode::Additive)
    node.drawFlags.sortClass = 1;
  const std::shared_ptr<SceneMesh> mesh = MakeShapeMesh(CornersOf(shape.effects.front()), ctx.canvasHeight);
  mesh->AddMaterial(std::move(material));
  node.AddMesh(mesh);
  RegisterDrivenMaterialConstants(ctx, mesh->FirstMaterial(), *record, loaded.info, plan.name);
  if (!ctx.shaderValueUpdater) return;
  WPShaderValueData data;
  data.parallaxDepth = {shape.parallaxDepth[0], shape.parallaxDepth[1]};
  for (auto& [slot, target] : loaded.targetBindings) data.textureBindings.emplace_back(slot, std::move(target));
  ctx.shaderValueUpdater->SetNodeData(&node, data);
}

}  // namespace zadaradud
