#include "Scene/Lighting/ShadowPlanning.h"

#include <algorithm>
#include <utility>

#include "Scene/Lighting/LightProjections.h"
#include "Scene/Lighting/PackSceneLights.h"
#include "Scene/Lighting/ShadowAtlas.h"
#include "Scene/Lighting/UpdateSceneShadows.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

bool HasShadowSlot(const SceneLightConfig& config, const PackedSceneLight& packed) {
  if (!packed.light->Has(SceneLight::kCastShadow)) return false;
  const std::size_t slot = packed.index, cookies = config.spotShadowCookie + config.spotCookie;
  switch (packed.light->kind) {
    case LightKind::Point:
      return slot < config.pointShadow;
    case LightKind::Spot:
      return slot < config.spotShadowCookie || (slot >= cookies && slot < cookies + config.spotShadow);
    case LightKind::Directional:
      return slot < config.directionalShadow;
    default:
      return false;
  }
}

// Without their tiles.
std::vector<ShadowView> ViewsOfLights(const Scene& scene) {
  std::vector<ShadowView> views;
  if (scene.shadowQuality == 0) return views;
  std::vector<PackedSceneLight> lights;
  PackSceneLights(scene, lights);
  for (const PackedSceneLight& packed : lights) {
    if (!HasShadowSlot(scene.lightConfig, packed)) continue;
    const LightKind light = packed.light->kind;
    const ShadowViewKind kind = light == LightKind::Point  ? ShadowViewKind::Point
                                : light == LightKind::Spot ? ShadowViewKind::Spot
                                                           : ShadowViewKind::Cascade;
    for (std::uint8_t cascade = 0; cascade < (kind == ShadowViewKind::Cascade ? kCascades : 1); ++cascade)
      views.push_back({.light = packed.light, .kind = kind, .cascade = cascade, .lightIndex = packed.index});
  }
  return views;
}

void ForgetViews(Scene& scene) {
  SceneShadowState& shadows = scene.shadows;
  for (const ShadowView& view : shadows.views)
    for (const std::string& key : view.cameraKeys) scene.cameras.erase(key);
  shadows.views.clear();
  for (auto* values : {&shadows.projections, &shadows.rects, &shadows.pointProjections, &shadows.pointRects})
    values->clear();
  shadows.atlasSize = {};
}

// Its matrix is given to it with every frame.
std::shared_ptr<SceneCamera> MakeFaceCamera() {
  auto camera = std::make_shared<SceneCamera>();
  camera->projection = {.perspective = true, .fov = 90, .nearZ = 0.05f, .farZ = 1};
  return camera;
}

void AddFaces(Scene& scene, std::size_t index) {
  ShadowView& view = scene.shadows.views[index];
  const bool point = view.kind == ShadowViewKind::Point;
  const std::uint32_t width = point ? view.size / 2 : view.size, height = point ? view.size / 3 : view.size;
  for (std::size_t face = 0; face < (point ? kPointFaces : 1); ++face) {
    const auto [column, row] = kPointFaceCells[face];
    const Vector4f rect = AtlasShare(scene.shadows, view.x + column * width, view.y + row * height, width, height);
    view.faceRects.insert(view.faceRects.end(), rect.data, rect.data + 4);
    view.cameraKeys.push_back(ShadowCameraKey(index, face));
    scene.cameras[view.cameraKeys.back()] = MakeFaceCamera();
  }
}

void PlaceViews(Scene& scene) {
  SceneShadowState& shadows = scene.shadows;
  if (shadows.views.empty()) return;
  const ShadowAtlasLayout layout =
      PackShadowAtlas(std::vector(shadows.views.size(), ShadowTileSize(scene.shadowQuality)));
  shadows.atlasSize = shadows.atlasHighWater = {std::max(shadows.atlasHighWater[0], layout.width),
                                                std::max(shadows.atlasHighWater[1], layout.height)};
  for (std::size_t i = 0; i < shadows.views.size(); ++i) {
    shadows.views[i].x = layout.tiles[i].x;
    shadows.views[i].y = layout.tiles[i].y;
    shadows.views[i].size = layout.tiles[i].size;
    AddFaces(scene, i);
  }
}

void SizeLightFeatures(Scene& scene) {
  SceneShadowState& shadows = scene.shadows;
  const SceneLightConfig& config = scene.lightConfig;
  shadows.cookiesUsed = config.spotCookie + config.spotShadowCookie != 0;
  if (shadows.views.empty()) {
    shadows.projections.resize(shadows.cookiesUsed ? 16 * ProjectedSpots(config) : 0);
    return;
  }
  const std::size_t slots = ProjectedSpots(config) + kCascades * config.directionalShadow;
  shadows.projections.resize(16 * slots);
  shadows.rects.resize(4 * slots);
  shadows.pointProjections.resize(std::size_t{4} * config.pointShadow);
  shadows.pointRects.resize(std::size_t{4} * config.pointShadow);
}

void ReplaceViews(Scene& scene, std::vector<ShadowView> views) {
  ForgetViews(scene);
  scene.shadows.views = std::move(views);
  PlaceViews(scene);
  SizeLightFeatures(scene);
  UpdateSceneShadows(scene);
}

// Whether any of the casters that are shown has something to draw into the atlas.
bool PrepareCasters(Scene& scene) {
  const SceneShadowVariantKey key = ShadowVariantKeyOf(scene);
  bool found = false;
  for (ShadowCasterPreparation& caster : scene.shadows.casterPreparations) {
    const std::shared_ptr<SceneNode> node = caster.node.lock();
    if (!node || !node->castShadow || !node->VisibleInTree()) continue;
    if (!caster.hasKey || caster.key != key) {
      if (caster.prepare) caster.prepare();
      caster.hasKey = true;
      caster.key = key;
    }
    found |= node->mesh && !node->shadowSlots.empty();
  }
  return found;
}

void DescribeAtlasTarget(Scene& scene) {
  if (scene.shadows.views.empty()) {
    scene.renderTargets.erase(kShadowAtlas);
    return;
  }
  SceneRenderTarget& atlas = scene.renderTargets[kShadowAtlas];
  atlas.width = atlas.baseWidth = static_cast<std::int32_t>(scene.shadows.atlasSize[0]);
  atlas.height = atlas.baseHeight = static_cast<std::int32_t>(scene.shadows.atlasSize[1]);
  atlas.format = TextureFormat::Depth32f;
  atlas.fixedResolution = true;
}

}  // namespace

void RefreshSceneShadows(Scene& scene) {
  if (!scene.shadows.enabled || !std::exchange(scene.shadows.topologyChanged, false)) return;
  if (!ViewsOfLights(scene).empty() && PrepareCasters(scene))
    PlanSceneShadows(scene, scene.shadows.flat);
  else
    ReplaceViews(scene, {});
  DescribeAtlasTarget(scene);
}

void PlanSceneShadows(Scene& scene, bool flat) {
  scene.shadows.flat = flat;
  scene.shadows.plannedQuality = scene.shadowQuality;
  ReplaceViews(scene, ViewsOfLights(scene));
}

std::string ShadowCameraKey(std::size_t view, std::size_t face) {
  return "__shadow_view_" + std::to_string(view) + "_" + std::to_string(face);
}

SceneShadowVariantKey ShadowVariantKeyOf(const Scene& scene) {
  return {scene.lightConfig, static_cast<std::uint32_t>(scene.shadowQuality)};
}

}  // namespace zadaradud
