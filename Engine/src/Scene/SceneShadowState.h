#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace zadaradud {

class SceneNode;
struct SceneLight;

// How many lights of each kind the scene's shaders are compiled for, 0 to 15 each.
struct SceneLightConfig {
  std::uint32_t point = 0;
  std::uint32_t spot = 0;
  std::uint32_t tube = 0;
  std::uint32_t directional = 0;
  std::uint32_t pointShadow = 0;
  std::uint32_t spotShadow = 0;
  std::uint32_t spotCookie = 0;
  std::uint32_t spotShadowCookie = 0;
  std::uint32_t directionalShadow = 0;

  friend bool operator==(const SceneLightConfig&, const SceneLightConfig&) = default;
};

// Tells one shadow configuration from another: materials that sample the shadow atlas are built for one.
struct SceneShadowVariantKey {
  SceneLightConfig lights;
  std::uint32_t quality = 0;

  friend bool operator==(const SceneShadowVariantKey&, const SceneShadowVariantKey&) = default;
};

enum class ShadowViewKind : std::uint8_t { Spot = 0, Point = 1, Cascade = 2 };

// One light's shadow map, or one cascade of it, as a tile of the shadow atlas.
struct ShadowView {
  const SceneLight* light = nullptr;  // found anew every frame
  ShadowViewKind kind = ShadowViewKind::Spot;
  std::uint8_t cascade = 0;
  std::uint64_t lightIndex = 0;  // the light's slot among those of its kind
  std::uint32_t x = 0, y = 0, size = 0;
  std::vector<std::string> cameraKeys;  // a scene camera per face: six for a point light, else one
  std::vector<float> faceRects;         // x, y, width, height per face, as shares of the atlas
};

// A model layer whose shadow-casting materials are built when shadows need them.
struct ShadowCasterPreparation {
  std::weak_ptr<SceneNode> node;
  std::function<void()> prepare;
  bool hasKey = false;
  SceneShadowVariantKey key;  // of the last run
};

// What the planning of shadows leaves for the render graph and the light uniforms.
struct SceneShadowState {
  bool enabled = false;          // the scene has lights that cast shadows, and the quality allows them
  bool topologyChanged = false;  // lights or casters changed: plan again before the next render graph
  bool cookiesUsed = false;
  const SceneLight* cookieLight = nullptr;  // whose cookie the alias "_alias_lightCookie" names
  std::vector<ShadowCasterPreparation> casterPreparations;
  std::vector<ShadowView> views;
  std::array<std::uint32_t, 2> atlasSize{};       // 0 x 0 without views
  std::array<std::uint32_t, 2> atlasHighWater{};  // the largest so far; the atlas never shrinks
  bool flat = false;                              // the scene is laid out flat, seen straight on
  std::int32_t plannedQuality = 0;

  // Uploaded as they stand: per shadow slot a matrix and a rectangle of the atlas, per point shadow four floats each.
  std::vector<float> projections;
  std::vector<float> rects;
  std::vector<float> pointProjections;
  std::vector<float> pointRects;
};

inline constexpr const char* kShadowAtlas = "_rt_shadowAtlas";
inline constexpr const char* kLightCookieAlias = "_alias_lightCookie";

}  // namespace zadaradud
