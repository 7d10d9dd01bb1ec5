#include "Scene/Uniforms/LightPacking.h"

#include <algorithm>
#include <span>

#include "Scene/Lighting/LightFrame.h"
#include "Scene/Lighting/MoveLights.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/Uniforms/DrawnWith.h"
#include "Scene/Uniforms/UniformDraw.h"
#include "Scene/Uniforms/UniformFrame.h"
#include "Scene/Uniforms/UniformGroups.h"

namespace zadaradud {
namespace {

// In the order of LightPacking::arrays_.
enum Index : std::size_t {
  kPointColour,
  kPointOrigin,
  kSpotColour,
  kSpotOrigin,
  kSpotDirection,
  kSpotExponent,
  kTubeColour,
  kTubeOriginA,
  kTubeOriginB,
  kSunColour,
  kSunDirection,
};
constexpr std::array<std::string_view, LightPacking::kArrays> kArrayNames = {
    "g_LPoint_Color",           "g_LPoint_Origin", "g_LSpot_Color",   "g_LSpot_Origin",  "g_LSpot_Direction",
    "g_LSpot_Exponent",         "g_LTube_Color",   "g_LTube_OriginA", "g_LTube_OriginB", "g_LDirectional_Color",
    "g_LDirectional_Direction",
};

Vector3f ColourOf(const SceneLight& light) { return light.colour * light.intensity; }

void Store(const SceneLight& light, std::size_t slot, const Vector3d& aside,
           std::array<LightPacking::Array, LightPacking::kArrays>& arrays) {
  const auto put = [&](Index array, const Vector4f& v) {
    std::copy(v.data, v.data + 4, arrays[array].values.begin() + static_cast<std::ptrdiff_t>(4 * slot));
  };
  const Vector3f position = (PositionOf(light) - aside).Cast<float>();
  const Vector3f axis = AxisOf(light).Cast<float>();
  const Vector3f colour = ColourOf(light);
  switch (light.kind) {
    case LightKind::Point:
      put(kPointColour, With(colour, light.radius));
      put(kPointOrigin, With(position, light.exponent));
      break;
    case LightKind::Spot:
      put(kSpotColour, With(colour, light.radius));
      put(kSpotOrigin, With(position, CosOfDegrees(light.innerCone)));
      put(kSpotDirection, With(axis, CosOfDegrees(light.outerCone)));
      put(kSpotExponent, {light.exponent, 0, 0, 0});
      break;
    case LightKind::Tube: {
      const Vector4d end = TransformOf(light) * With(light.controlPoint, 1).Cast<double>();
      put(kTubeColour, With(colour, light.radius));
      put(kTubeOriginA, With(position, light.exponent));
      put(kTubeOriginB, With((Vector3d{end.x(), end.y(), end.z()} - aside).Cast<float>(), 0));
      break;
    }
    case LightKind::Directional:
      put(kSunColour, With(colour, 1));
      put(kSunDirection, With(-axis, 0));
      break;
    case LightKind::None:
      break;
  }
}

}  // namespace

const std::array<LightPacking::Array, LightPacking::kArrays>& LightPacking::Arrays(const Scene& scene,
                                                                                   const Vector3d& aside) {
  const Vector3d direction = LightOrderDirection(scene);
  if (drawing_ && arraysValid_ && direction == direction_ && aside == arraysAside_) return arrays_;

  const SceneLightConfig& config = scene.lightConfig;
  for (std::size_t i = 0; i < kArrays; ++i) {
    const std::uint32_t lights = i < kSpotColour   ? config.point
                                 : i < kTubeColour ? config.spot
                                 : i < kSunColour  ? config.tube
                                                   : config.directional;
    arrays_[i].name = kArrayNames[i];
    arrays_[i].values.assign(std::size_t{4} * lights, 0);
  }
  PackSceneLights(scene, packed_);
  for (const auto& [light, slot] : packed_)
    if (slot != kNoLightSlot) Store(*light, slot, aside, arrays_);
  direction_ = direction;
  arraysAside_ = aside;
  arraysValid_ = true;
  return arrays_;
}

const LightPacking::FourLights& LightPacking::Four(const Scene& scene, const Vector3d& aside) {
  if (drawing_ && fourLightsValid_ && aside == fourLightsAside_) return fourLights_;
  fourLights_ = {};
  for (const auto& light : scene.lights) {
    if (!light || light->kind != LightKind::None || !light->node || light->slot > 3) continue;
    const bool shines = light->node->VisibleInTree();
    const Vector3f colour = shines ? ColourOf(*light) : Vector3f{};
    const Vector3f premultiplied = colour * (light->radius * light->radius);
    const Vector3f position = (PositionOf(*light) - aside).Cast<float>();
    const std::size_t slot = light->slot;
    for (std::size_t i = 0; i < 3; ++i) {
      fourLights_.positions[4 * slot + i] = position[i];
      fourLights_.colourRadius[4 * slot + i] = colour[i];
      fourLights_.premultiplied[slot < 3 ? 4 * slot + i : 4 * i + 3] = premultiplied[i];
    }
    fourLights_.colourRadius[4 * slot + 3] = shines ? light->radius : 1;
  }
  fourLightsAside_ = aside;
  fourLightsValid_ = true;
  return fourLights_;
}

void SendLights(const UniformDraw& draw) {
  LightPacking& lights = draw.frame.lights;
  const Vector3d aside = MovedOnceLit(draw.scene, OwnerOf(draw.node, draw.data));
  if (draw.info.HasAny(uniforms::kFourLights)) {
    const LightPacking::FourLights& four = lights.Four(draw.scene, aside);
    draw.Set("g_LightsPosition", four.positions);
    draw.Set("g_LightsColorPremultiplied", four.premultiplied);
    draw.Send(BuiltIn::LightsColorRadius, four.colourRadius);
  }
  const auto sendArray = [&draw](std::string_view name, std::span<const float> values) {
    if (!values.empty()) draw.Set(name, values);
  };
  if (draw.info.Has(BuiltIn::LightArrays))
    for (const auto& [name, values] : lights.Arrays(draw.scene, aside)) sendArray(name, values);

  const SceneShadowState& shadows = draw.scene.shadows;
  if (!draw.info.Has(BuiltIn::ShadowFeatures) || (shadows.views.empty() && !shadows.cookiesUsed)) return;
  sendArray("g_LFeature_ShadowProjection", shadows.projections);
  sendArray("g_LFeature_ShadowProjectionTransform", shadows.rects);
  sendArray("g_LFeature_ShadowPointProjection", shadows.pointProjections);
  sendArray("g_LFeature_ShadowPointProjectionTransform", shadows.pointRects);
}

}  // namespace zadaradud
