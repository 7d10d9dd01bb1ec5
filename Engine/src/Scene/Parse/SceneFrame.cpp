#include "Scene/Parse/SceneFrame.h"

#include <algorithm>
#include <cmath>
#include <nlohmann/json.hpp>

#include "Runtime/GeneralSettings.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/Layers/PlanEntries.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/WPSceneParser.h"
#include "Scene/Parse/wpscene/WPImageObject.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Parse/wpscene/WPSceneGeneral.h"
#include "Scene/Scene.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using wpscene::WPSceneGeneral;

struct CanvasSize {
  std::int32_t width = 0, height = 0;
  double Area() const { return static_cast<double>(width) * height; }
};

std::int32_t WholeSide(float side) {
  constexpr float kMost = 2e9f;
  return std::isfinite(side) ? static_cast<std::int32_t>(std::clamp(side, 0.0f, kMost)) : 0;
}

CanvasSize LargestPicture(const ParseContext& ctx, const std::vector<EntryPlan>& plans) {
  CanvasSize largest;
  for (std::size_t i = 0; i < plans.size(); ++i) {
    if (plans[i].kind != EntryKind::Image || plans[i].mode != EntryMode::Build) continue;
    wpscene::WPImageObject image;
    if (!image.FromJson((*ctx.objects)[i], *ctx.vfs)) continue;
    const CanvasSize size{WholeSide(image.size[0]), WholeSide(image.size[1])};
    if (size.Area() > largest.Area()) largest = size;
  }
  return largest;
}

}  // namespace

void SizeCanvas(ParseContext& ctx, const WPSceneGeneral& general, const std::vector<EntryPlan>& plans) {
  const wpscene::Orthogonalprojection& projection = general.orthogonalprojection;
  const CanvasSize size = general.orthogonal && projection.auto_ ? LargestPicture(ctx, plans)
                                                                 : CanvasSize{projection.width, projection.height};
  ctx.canvasWidth = size.width;
  ctx.canvasHeight = size.height;
  ctx.scene->canvasSize = {size.width, size.height};
  ctx.scene->sceneSize = {static_cast<std::uint32_t>(std::max(size.width, 1)),
                          static_cast<std::uint32_t>(std::max(size.height, 1))};
}

bool SettleQuality(ParseContext& ctx, const SceneParseRequest& request, const WPSceneGeneral& general) {
  Scene& scene = *ctx.scene;
  bool bloom = general.bloom;
  if (SceneRuntimeContext* const runtime = scene.runtime.get()) {
    runtime->general->RegisterSceneGeneral(general);
    runtime->general->RegisterSceneForceSettings(general);
    runtime->general->RegisterSceneViewSettings(general);
    runtime->properties->NoteLoadOnlyProperty(UserPropertyName(general.bloomSetting));
    const float seed = bloom ? 1 : 0;
    runtime->general->SeedSceneGeneralValue("bloom", {&seed, 1});
  }

  const SceneQuality& quality = request.quality;
  scene.requestedMsaa = quality.msaa;
  scene.shadowQuality = static_cast<std::int32_t>(quality.shadows);
  scene.volumetricsQuality = static_cast<std::int32_t>(quality.volumetrics);
  scene.reflectionContent = quality.reflection;
  scene.reflectionEnabled = quality.reflection;
  scene.postProcessingLevel = static_cast<std::int32_t>(quality.postProcessing);

  bloom = bloom && quality.postProcessing != 0;
  scene.hdr = general.hdr && bloom && (quality.postProcessing == 4 || quality.postProcessing == 5);
  scene.extendedDynamicRange = scene.hdr && quality.postProcessing == 5;
  return bloom;
}

void DecideShadows(ParseContext& ctx) {
  Scene& scene = *ctx.scene;
  const SceneLightConfig& lights = scene.lightConfig;
  ctx.shadowsActive = scene.shadowQuality != 0 && (lights.directionalShadow | lights.pointShadow | lights.spotShadow |
                                                   lights.spotShadowCookie) != 0;
  scene.shadows.enabled = scene.shadows.topologyChanged = ctx.shadowsActive;
  ctx.shadowCasting = false;
  if (!ctx.shadowsActive) return;

  bool lightCasts = false, modelCasts = false;
  for (const json& object : *ctx.objects) {
    const EntryKind kind = ClassifyEntry(object);
    if ((kind != EntryKind::Light && kind != EntryKind::Model) || StaticallyHidden(object)) continue;
    const json& casts = wpscene::UnwrapSetting(wpscene::Member(object, "castshadow"));
    if (kind == EntryKind::Model)
      modelCasts |= !casts.is_boolean() || casts.get<bool>();
    else
      lightCasts |= casts.is_boolean() && casts.get<bool>();
  }
  ctx.shadowCasting = lightCasts && modelCasts;
}

}  // namespace zadaradud
