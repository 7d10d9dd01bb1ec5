#include "Scene/Lighting/PackSceneLights.h"

#include <algorithm>
#include <array>
#include <ranges>

#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

struct SlotGroup {
  std::size_t next = 0, end = 0;
};

// The groups of one kind. The last one is the plain lights'.
template <std::size_t N>
class Slots {
 public:
  Slots(const std::array<std::uint32_t, N - 1>& special, std::uint32_t all) {
    std::size_t start = 0;
    for (std::size_t i = 0; i + 1 < N; ++i) {
      groups_[i] = {std::min<std::size_t>(start, all), std::min<std::size_t>(start + special[i], all)};
      start += special[i];
    }
    groups_.back() = {std::min<std::size_t>(start, all), all};
  }

  std::size_t Take(std::size_t group) {
    for (SlotGroup* from : {&groups_[group], &groups_.back()})
      if (from->next < from->end) return from->next++;
    return kNoLightSlot;
  }

  // What nobody needed; a place for a shadow alone before one for a cookie.
  std::size_t TakeFree() {
    for (SlotGroup& from : groups_ | std::views::reverse)
      if (from.next < from.end) return from.next++;
    return kNoLightSlot;
  }

 private:
  std::array<SlotGroup, N> groups_;
};

constexpr std::uint32_t kFeatures = SceneLight::kCastShadow | SceneLight::kUseCookie;

struct Candidate {
  const SceneLight* light;
  std::uint32_t rank;  // by kind, then the most features first
  double depth;

  bool Before(const Candidate& other) const { return rank != other.rank ? rank < other.rank : depth < other.depth; }
};

// Behind its equals. std::stable_sort would take memory every frame, and there are few lights.
void InsertSorted(std::vector<Candidate>& lights, const Candidate& light) {
  auto place = lights.insert(lights.end(), light);
  for (; place != lights.begin() && light.Before(place[-1]); --place) *place = place[-1];
  *place = light;
}

}  // namespace

Vector3d LightOrderDirection(const Scene& scene) {
  const SceneReflection& mirror = scene.reflection;
  const SceneCamera* const camera =
      mirror.camera && scene.mainCamera == mirror.camera.get() ? mirror.sourceCamera : scene.mainCamera;
  return camera ? camera->GetDirection() : Vector3d{0, 0, -1};
}

void PackSceneLights(const Scene& scene, std::vector<PackedSceneLight>& out) {
  static thread_local std::vector<Candidate> lights;
  lights.clear();
  out.clear();
  const Vector3d view = LightOrderDirection(scene);
  for (const auto& light : scene.lights) {
    if (!light || !light->node || light->kind == LightKind::None || !light->node->VisibleInTree()) continue;
    const std::uint32_t rank = 4 * static_cast<std::uint32_t>(light->kind) + (~light->flags & kFeatures);
    InsertSorted(lights, {light.get(), rank, linalg::Dot(view, light->node->Translate().Cast<double>())});
  }

  const SceneLightConfig& config = scene.lightConfig;
  Slots<2> points({config.pointShadow}, config.point);
  Slots<4> spots({config.spotShadowCookie, config.spotCookie, config.spotShadow}, config.spot);
  Slots<1> tubes({}, config.tube);
  Slots<2> suns({config.directionalShadow}, config.directional);

  const std::uint32_t inUse = scene.shadowQuality != 0 ? kFeatures : SceneLight::kUseCookie;
  for (const Candidate& candidate : lights) {
    const std::uint32_t features = candidate.light->flags & inUse;
    const std::size_t unshadowed = (features & SceneLight::kCastShadow) != 0 ? 0 : 1;
    std::size_t slot = kNoLightSlot;
    switch (candidate.light->kind) {
      case LightKind::Point:
        slot = points.Take(unshadowed);
        break;
      case LightKind::Spot:
        slot = spots.Take(kFeatures - features);
        break;
      case LightKind::Tube:
        slot = tubes.Take(0);
        break;
      case LightKind::Directional:
        slot = suns.Take(unshadowed);
        break;
      case LightKind::None:
        break;
    }
    out.push_back({candidate.light, slot});
  }

  // A light whose shadow or cookie was switched off still shines.
  for (PackedSceneLight& packed : out) {
    if (packed.index != kNoLightSlot) continue;
    const LightKind kind = packed.light->kind;
    packed.index = kind == LightKind::Point         ? points.TakeFree()
                   : kind == LightKind::Spot        ? spots.TakeFree()
                   : kind == LightKind::Directional ? suns.TakeFree()
                                                    : kNoLightSlot;
  }
}

}  // namespace zadaradud
