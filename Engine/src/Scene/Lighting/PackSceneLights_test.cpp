#include "Scene/Lighting/PackSceneLights.h"

#include <gtest/gtest.h>

#include <string>

#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

constexpr std::uint32_t kShadow = SceneLight::kCastShadow, kCookie = SceneLight::kUseCookie;

struct Light {
  LightKind kind;
  std::uint32_t flags;
  float z = 0;  // the view looks along -Z, so the highest is the nearest
};

struct Case {
  const char* about;
  SceneLightConfig config;
  int quality;
  std::vector<Light> lights;
  std::string packed;  // "light:slot", in the order they are packed
};

TEST(PackSceneLights, GivesEveryLightAPlaceThatShinesLikeIt) {
  using enum LightKind;
  const SceneLightConfig spots{.spot = 4, .spotShadow = 1, .spotCookie = 1, .spotShadowCookie = 1};
  const Case cases[] = {
      {"by kind, and within it by features and distance",
       {.point = 3, .directional = 1, .pointShadow = 1},
       2,
       {{Directional, 0}, {Point, 0, -5}, {Point, 0, 5}, {Point, kShadow, -9}},
       "3:0 2:1 1:2 0:0"},
      {"a group for each feature of spots",
       spots,
       2,
       {{Spot, 0}, {Spot, kShadow}, {Spot, kCookie}, {Spot, kShadow | kCookie}},
       "3:0 2:1 1:2 0:3"},
      {"without shadows their lights are plain or have only the cookie",
       spots,
       0,
       {{Spot, kShadow}, {Spot, kShadow | kCookie}},
       "1:1 0:3"},
      {"equal lights keep their order", {.tube = 2}, 2, {{Tube, 0}, {Tube, 0}, {Tube, 0}}, "0:0 1:1 2:-"},
      {"a surplus light shines without shadow, in a place of its own",
       {.point = 3, .pointShadow = 1},
       2,
       {{Point, kShadow}, {Point, kShadow}, {Point, 0}, {Point, 0}},
       "0:0 1:1 2:2 3:-"},
      {"plain lights take the shadows' places last",
       {.point = 3, .pointShadow = 2},
       2,
       {{Point, 0}, {Point, 0}, {Point, kShadow}},
       "2:0 0:2 1:1"},
      {"and a cookie's after those of shadows",
       spots,
       2,
       {{Spot, 0}, {Spot, 0}, {Spot, 0}, {Spot, kCookie}, {Spot, 0}},
       "3:1 0:3 1:2 2:0 4:-"},
  };
  for (const Case& c : cases) {
    Scene scene;
    scene.lightConfig = c.config;
    scene.shadowQuality = c.quality;
    for (const Light& light : c.lights) {
      auto added = std::make_unique<SceneLight>();
      added->kind = light.kind;
      added->flags = light.flags;
      added->node = std::make_shared<SceneNode>("", Vector3f{0, 0, light.z});
      scene.lights.push_back(std::move(added));
    }
    std::vector<PackedSceneLight> packed(7);
    PackSceneLights(scene, packed);
    std::string text;
    for (const auto& [light, slot] : packed) {
      const auto at = std::ranges::find(scene.lights, light, &std::unique_ptr<SceneLight>::get) - scene.lights.begin();
      text +=
          (text.empty() ? "" : " ") + std::to_string(at) + ":" + (slot == kNoLightSlot ? "-" : std::to_string(slot));
    }
    EXPECT_EQ(text, c.packed) << c.about;
  }
}

TEST(PackSceneLights, LeavesOutWhatDoesNotShine) {
  Scene scene;
  scene.lightConfig.point = 4;
  for (int i = 0; i < 3; ++i) scene.lights.push_back(std::make_unique<SceneLight>());
  scene.lights.push_back(nullptr);
  const auto hidden = std::make_shared<SceneNode>();
  hidden->visible = false;
  scene.lights[0]->node = std::make_shared<SceneNode>();
  hidden->AppendChild(scene.lights[0]->node);
  scene.lights[1]->node = std::make_shared<SceneNode>();
  scene.lights[1]->kind = LightKind::None;
  std::vector<PackedSceneLight> packed;
  PackSceneLights(scene, packed);
  EXPECT_TRUE(packed.empty());
}

}  // namespace
}  // namespace zadaradud
