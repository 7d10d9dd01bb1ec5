#include "Scene/Lighting/UpdateSceneShadows.h"

#include <algorithm>

#include "Scene/Lighting/LightProjections.h"
#include "Scene/Lighting/PackSceneLights.h"
#include "Scene/Lighting/ShadowAtlas.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"

namespace zadaradud {
namespace {

// Nothing is written for a slot that the array was not sized for.
template <class T, int Rows, int Cols>
void Put(std::vector<float>& array, std::size_t slot, const linalg::Matrix<T, Rows, Cols>& value) {
  constexpr std::size_t kFloats = Rows * Cols;
  if ((slot + 1) * kFloats > array.size()) return;
  for (std::size_t i = 0; i < kFloats; ++i) array[slot * kFloats + i] = static_cast<float>(value[i]);
}

// Casters are drawn a little farther away than they are, so that a surface does not lie in its own shadow.
Matrix4d Biased(Matrix4d projection) {
  projection(2, 3) -= 0.0005;
  return projection;
}

// Stands for a light without a cookie in a place for one. It throws what lights do that name no cookie.
const SceneLight& RoundSpot() {
  static const SceneLight light{.cookie = "cookie/flashlight1"};
  return light;
}

class LightUpdate {
 public:
  explicit LightUpdate(Scene& scene) : scene_(scene), shadows_(scene.shadows), config_(scene.lightConfig) {
    if (const SceneCamera* const camera = scene.mainCamera) viewer_ = {camera->GetPosition(), camera->GetDirection()};
    for (auto* values : {&shadows_.projections, &shadows_.rects, &shadows_.pointProjections, &shadows_.pointRects})
      std::ranges::fill(*values, 0.0f);
  }

  void spot(const SceneLight& light, std::size_t slot) {
    offerCookie(light, slot);
    if (slot >= ProjectedSpots(config_)) return;
    const Matrix4d projection = SpotViewProjection(light, shadows_.flat);
    Put(shadows_.projections, slot, projection);
    if (const ShadowView* const view = claimView(light, ShadowViewKind::Spot, slot, 0)) {
      Put(shadows_.rects, slot, rectOf(*view));
      aimCamera(view->cameraKeys.front(), Biased(projection));
    }
  }

  void sun(const SceneLight& light, std::size_t slot) {
    if (slot >= config_.directionalShadow) return;
    const auto boxes = CascadeViewProjections(light, viewer_, ShadowTileSize(shadows_.plannedQuality), shadows_.flat);
    for (std::uint8_t cascade = 0; cascade < kCascades; ++cascade) {
      const ShadowView* const view = claimView(light, ShadowViewKind::Cascade, slot, cascade);
      if (!view) continue;
      const Matrix4d& projection = boxes[cascade];
      const std::size_t entry = ProjectedSpots(config_) + kCascades * slot + cascade;
      Put(shadows_.projections, entry, projection);
      Put(shadows_.rects, entry, rectOf(*view));
      aimCamera(view->cameraKeys.front(), Biased(projection));
    }
  }

  void point(const SceneLight& light, std::size_t slot) {
    if (slot >= config_.pointShadow) return;
    const ShadowView* const view = claimView(light, ShadowViewKind::Point, slot, 0);
    if (!view) return;
    const Matrix4d projection = ScenePointShadowProjection(light, shadows_.flat, shadows_.plannedQuality);
    Put(shadows_.pointProjections, slot, PointDepthTerms(projection));
    Put(shadows_.pointRects, slot, rectOf(*view));
    for (std::size_t face = 0; face < view->cameraKeys.size(); ++face)
      aimCamera(view->cameraKeys[face], projection * PointFaceView(light, face));
  }

  void publishCookie() const {
    if (cookie_ == shadows_.cookieLight) return;
    shadows_.cookieLight = cookie_;
    std::string* alias = Find(scene_.renderTargetAliases, kLightCookieAlias);
    if (!alias) alias = &scene_.renderTargetAliases[kLightCookieAlias];
    *alias = cookie_ && !cookie_->cookie.empty() ? cookie_->cookie.c_str() : "_rt_lightCookie";
  }

 private:
  // There is one for all. The last light that shows its own wins.
  void offerCookie(const SceneLight& light, std::size_t slot) {
    const bool own = light.Has(SceneLight::kUseCookie), shows = slot < config_.spotShadowCookie + config_.spotCookie;
    const int claim = shows ? own + 1 : 0;
    if ((!own && !shows) || claim < cookieClaim_) return;
    cookie_ = own ? &light : &RoundSpot();
    cookieClaim_ = claim;
  }

  // A view belongs to a slot, and lights change slots as they move.
  const ShadowView* claimView(const SceneLight& light, ShadowViewKind kind, std::size_t slot, std::uint8_t cascade) {
    if (!light.Has(SceneLight::kCastShadow)) return nullptr;
    for (ShadowView& view : shadows_.views) {
      if (view.kind != kind || view.lightIndex != slot || view.cascade != cascade) continue;
      view.light = &light;
      return &view;
    }
    return nullptr;
  }

  Vector4f rectOf(const ShadowView& view) const { return AtlasShare(shadows_, view.x, view.y, view.size, view.size); }

  void aimCamera(const std::string& key, const Matrix4d& projection) const {
    if (SceneCamera* const camera = scene_.FindCamera(key)) camera->SetViewProjectionOverride(projection);
  }

  Scene& scene_;
  SceneShadowState& shadows_;
  const SceneLightConfig& config_;
  CascadeViewer viewer_;
  const SceneLight* cookie_ = nullptr;
  int cookieClaim_ = 0;
};

}  // namespace

void UpdateSceneShadows(Scene& scene) {
  if (scene.shadows.views.empty() && !scene.shadows.cookiesUsed) return;
  static thread_local std::vector<PackedSceneLight> lights;
  PackSceneLights(scene, lights);

  LightUpdate update(scene);
  for (const auto& [light, slot] : lights) {
    if (slot == kNoLightSlot) continue;
    if (light->kind == LightKind::Spot) update.spot(*light, slot);
    if (light->kind == LightKind::Directional) update.sun(*light, slot);
    if (light->kind == LightKind::Point) update.point(*light, slot);
  }
  update.publishCookie();
}

Vector4f AtlasShare(const SceneShadowState& shadows, std::uint32_t x, std::uint32_t y, std::uint32_t width,
                    std::uint32_t height) {
  const double atlasWidth = shadows.atlasSize[0], atlasHeight = shadows.atlasSize[1];
  return Vector4d{x / atlasWidth, y / atlasHeight, width / atlasWidth, height / atlasHeight}.Cast<float>();
}

}  // namespace zadaradud
