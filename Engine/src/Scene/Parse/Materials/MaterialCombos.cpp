#include "Scene/Parse/Materials/MaterialCombos.h"

#include <string>
#include <utility>

#include "Scene/Parse/Materials/LoadMaterial.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/WPMaterial.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

const char* Flag(bool on) { return on ? "1" : "0"; }

void AddLightCombos(const ParseContext& ctx, ShaderTextMap& combos) {
  const SceneLightConfig& lights = ctx.scene->lightConfig;
  if (lights.point + lights.spot + lights.tube + lights.directional == 0) return;
  combos["LIGHTS_POINT"] = std::to_string(lights.point);
  combos["LIGHTS_SPOT"] = std::to_string(lights.spot);
  combos["LIGHTS_TUBE"] = std::to_string(lights.tube);
  combos["LIGHTS_DIRECTIONAL"] = std::to_string(lights.directional);
  for (const auto& [name, count] : {std::pair{"LIGHTS_SPOT_SHADOW_COOKIE", lights.spotShadowCookie},
                                    {"LIGHTS_SPOT_SHADOW", lights.spotShadow},
                                    {"LIGHTS_SPOT_COOKIE", lights.spotCookie},
                                    {"LIGHTS_DIRECTIONAL_SHADOW", lights.directionalShadow},
                                    {"LIGHTS_POINT_SHADOW", lights.pointShadow}})
    if (count != 0) combos[name] = std::to_string(count);
  if (ctx.shadowCasting) {
    combos["LIGHTS_SHADOW_MAPPING"] = "1";
    combos["LIGHTS_SHADOW_MAPPING_QUALITY"] = std::to_string(ctx.scene->shadowQuality);
    combos["REVERSEDEPTH"] = "1";
  }
  if (lights.spotCookie + lights.spotShadowCookie != 0) combos["LIGHTS_COOKIE"] = "1";
}

}  // namespace

ShaderTextMap MaterialCombos(const ParseContext& ctx, const wpscene::WPMaterial& record,
                             const MaterialLoadOptions& options, BlendMode blendMode) {
  const Scene& scene = *ctx.scene;
  ShaderTextMap combos;
  for (const auto& [name, value] : record.combos) combos[name] = std::to_string(value);
  combos["HDR"] = Flag(scene.hdr);
  combos["SCENE_ORTHO"] = Flag(ctx.orthographic);
  const SceneRenderTarget* const output = scene.FindRenderTarget(kOutputTarget);
  if (output && output->sampleCount >= 2) combos["BACKBUFFER_MS"] = "1";
  AddLightCombos(ctx, combos);
  if (options.reverseDepth) combos["REVERSEDEPTH"] = Flag(*options.reverseDepth);
  if (blendMode == BlendMode::Additive) combos["ADDITIVE"] = "1";
  if (blendMode == BlendMode::AlphaToCoverage) combos["ALPHATOCOVERAGE"] = "1";
  return combos;
}

}  // namespace zadaradud
