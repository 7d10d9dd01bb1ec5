#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>
#include <unordered_map>
#include <utility>

#include "Scene/Parse/Layers/ImageLayer.h"
#include "Scene/Parse/Layers/PlanEntries.h"
#include "Scene/Parse/Layers/QuadMesh.h"
#include "Scene/Parse/Materials/MaterialTextures.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

using nlohmann::json;

// How much of the texture the picture covers.
Vector2f UvExtent(ParseContext& ctx, const ImageLayer& layer) {
  const std::vector<std::string>& textures = layer.material.textures;
  if (layer.object.nopadding || textures.empty() || textures[0].empty() || NamesRenderTarget(textures[0]))
    return {1, 1};
  const ImageHeader& header = TextureHeaderOf(ctx, textures[0]);
  // A frame of a sheet is a share of all that is stored, and shown whole.
  const bool playsSheet = header.isSpriteSheet && !header.sprite.frames.empty() &&
                          std::ranges::find(layer.material.defines, "SPRITESHEET") != layer.material.defines.end();
  return playsSheet ? Vector2f{1, 1} : TextureGeometryOf(header).scale;
}

bool HasBoundTransform(const json& object) {
  return wpscene::Member(object, "origin").is_object() || wpscene::Member(object, "scale").is_object() ||
         wpscene::Member(object, "angles").is_object();
}

std::optional<std::int32_t> ParentOf(const json& object) {
  return wpscene::ReadExactInteger(wpscene::Member(object, "parent"));
}

// Whether something may move the layer, itself or an ancestor of it. When the document doesn't tell, it may.
bool MayMove(const json* objects, const json& layer) {
  if (!objects) return true;
  std::unordered_map<std::int32_t, const json*> byId;  // the first object of each id; made for a layer with a parent
  const json* object = &layer;
  for (std::size_t steps = 0; steps <= objects->size(); ++steps) {
    if (HasBoundTransform(*object)) return true;
    const std::optional<std::int32_t> parent = ParentOf(*object);
    if (!parent) return false;
    if (byId.empty())
      for (const json& each : *objects) byId.try_emplace(EntryId(each), &each);
    const auto found = byId.find(*parent);
    if (found == byId.end()) return false;
    object = found->second;
  }
  return true;  // the parents go in a circle
}

// Whether the camera goes where cards must follow. It may shake without: a static card needs a new graph for each step.
bool CameraMayMove(const ParseContext& ctx) {
  return !ctx.orthographic || (ctx.objects && std::ranges::any_of(*ctx.objects, [](const json& object) {
                                 return wpscene::Member(object, "camera").is_string();
                               }));
}

// A card that shows what lies behind it: its texture coordinates are where its corners lie on the canvas.
ParseContext::PassthroughCard MakePassthroughCard(const ParseContext& ctx, const ImageLayer& layer,
                                                  const std::shared_ptr<SceneNode>& node) {
  const wpscene::WPImageObject& object = layer.object;
  const auto [x, y, z] = object.origin;
  const auto [scaleX, scaleY, scaleZ] = object.scale;
  const auto [angleX, angleY, angleZ] = object.angles;
  const Matrix4d place = SceneNode::LocalTransOf({x, y, z}, {scaleX, scaleY, scaleZ}, {angleX, angleY, angleZ});
  const Vector2f half = layer.size * 0.5f;

  PassthroughCardShape shape;
  shape.halfWidth = half.x();
  shape.halfHeight = half.y();
  shape.canvasWidth = static_cast<float>(std::max(ctx.canvasWidth, 1));
  shape.canvasHeight = static_cast<float>(std::max(ctx.canvasHeight, 1));
  shape.ndcPositions = object.material.shader == "passthrough";
  shape.throughCamera = shape.ndcPositions && !object.fullscreen;

  QuadPositions positions = QuadAround(half);
  QuadCoordinates coordinates{};
  for (std::size_t corner = 0; corner < 4; ++corner) {
    float* const position = &positions[corner * 3];
    const Vector4d point = place * Vector4d{position[0], position[1], 0, 1};
    const double u = point.x() / shape.canvasWidth, v = point.y() / shape.canvasHeight;
    coordinates[corner * 2] = static_cast<float>(u);
    coordinates[corner * 2 + 1] = static_cast<float>(1 - v);
    if (!shape.ndcPositions) continue;
    position[0] = static_cast<float>(2 * u - 1);
    position[1] = static_cast<float>(2 * v - 1);
  }
  const bool moves = MayMove(ctx.objects, layer.json) || (shape.throughCamera && CameraMayMove(ctx));
  const MeshUpdate update = moves ? MeshUpdate::Growing : MeshUpdate::Static;
  return {node, MakeQuadMesh(positions, coordinates, update), shape};
}

}  // namespace

Vector2f QuadHalfExtents(const Vector2f& size) {
  const auto half = [](float side) { return std::isfinite(side) ? std::clamp(side, 0.0f, 65535.0f) / 2 : 0.0f; };
  return {half(size.x()), half(size.y())};
}

void AddImageLayerMesh(ParseContext& ctx, ImageLayer& layer, const std::shared_ptr<SceneNode>& node) {
  std::shared_ptr<SceneMesh> mesh;
  if (layer.puppet && !layer.hasPuppetPass()) {
    mesh = LoadPuppetSlots(ctx, layer);
  } else if (layer.object.passthrough && !layer.compose && layer.needsChain && !layer.showsBackground) {
    mesh = ctx.passthroughCards.emplace_back(MakePassthroughCard(ctx, layer, node)).mesh;
  } else {
    const Vector2f uv = UvExtent(ctx, layer);
    mesh = MakeQuadMesh(QuadAround(QuadHalfExtents(layer.size)), {0, uv.y(), 0, 0, uv.x(), uv.y(), uv.x(), 0},
                        MeshUpdate::Static);
  }
  // A layer with effects blends with the scene only at their end.
  if (layer.needsChain) layer.material.blendMode = BlendMode::Normal;

  SetLayerTint(ctx, layer.material, layer.object);
  layer.material.hardPixels = layer.object.nointerpolation;
  if (mesh->materials.empty()) mesh->AddMaterial(std::move(layer.material));
  node->AddMesh(std::move(mesh));
}

}  // namespace zadaradud
