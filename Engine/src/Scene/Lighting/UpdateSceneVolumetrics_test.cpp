#include "Scene/Lighting/UpdateSceneVolumetrics.h"

#include <gtest/gtest.h>

#include "Scene/Lighting/TestLights.h"

namespace zadaradud {
namespace {

TEST(UpdateSceneVolumetrics, DrawsOverTheWholeScreenWhileTheEyeIsInside) {
  constexpr std::uint32_t kShadow = SceneLight::kCastShadow, kCookie = SceneLight::kUseCookie;
  const struct {
    const char* about;
    LightKind kind;
    std::uint32_t flags;
    Vector3f eye;
    bool inside;
  } cases[] = {
      {"before a sphere", LightKind::Point, 0, {0, 0, 10.3f}, false},
      {"about to enter it", LightKind::Point, 0, {0, 0, 10.1f}, true},
      {"about to leave it", LightKind::Point, 0, {0, 0, -9.9f}, true},
      {"in a cone", LightKind::Spot, kShadow, {5, 1, 1}, true},
      {"beyond its end", LightKind::Spot, kShadow, {11, 1, 1}, false},
      {"behind its tip", LightKind::Spot, 0, {-5, 1, 1}, false},
      {"beside it", LightKind::Spot, 0, {5, 4.5f, 4.5f}, false},
      {"in the corner of a cookie", LightKind::Spot, kCookie, {5, 4.5f, 4.5f}, true},
  };
  for (const auto& [about, kind, flags, eye, inside] : cases) {
    Scene scene;
    AddMainCamera(scene, eye);
    const SceneVolumetricLight& glow = AddGlow(scene, AddLight(scene, kind, flags));
    UpdateSceneVolumetrics(scene);
    EXPECT_EQ(glow.fullScreenNode->visible, inside) << about;
    EXPECT_EQ(glow.frontNode->visible, !inside) << about;
  }
}

// Whoever keeps a picture of the glow can go by its revision.
TEST(UpdateSceneVolumetrics, TellsOfEveryChangeAndOfNoOther) {
  Scene scene;
  SceneCamera& camera = AddMainCamera(scene, {0, 0, 20});
  SceneLight& light = AddLight(scene, LightKind::Spot, 0);
  const SceneVolumetricLight& glow = AddGlow(scene, light);
  const auto changed = [&] {
    const std::uint64_t before = glow.revision;
    UpdateSceneVolumetrics(scene);
    return glow.revision != before;
  };
  const std::function<void()> changes[] = {[] {}, [&] { light.density = 3; },
                                           [&] {
                                             light.node->SetRotation({1, 0, 0});
                                           },
                                           [&] {
                                             camera.offset = {1, 0, 0};
                                           },
                                           [&] { light.outerCone = 0; }};
  for (const auto& change : changes) {
    change();
    EXPECT_TRUE(changed());
    EXPECT_FALSE(changed());
    EXPECT_TRUE(linalg::AllFinite(glow.volumeMatrix));
  }
}

}  // namespace
}  // namespace zadaradud
