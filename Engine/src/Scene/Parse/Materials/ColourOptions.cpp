#include "Scene/Parse/Materials/ColourOptions.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/PostProcessing/Bloom.h"
#include "Scene/Parse/PostProcessing/SceneTargetChanges.h"
#include "Scene/Scene.h"
#include "Scene/ScenePostProcess.h"
#include "Scene/TargetNames.h"
#include "Scene/WeUserOptions.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

constexpr const char* kAdjustedPicture = "_rt_ccsimple";

SceneRenderTarget AdjustedPictureTarget(const Scene& scene) {
  SceneRenderTarget target;
  const SceneRenderTarget* const output = scene.FindRenderTarget(kOutputTarget);
  target.width = output ? std::max(output->width, 1) : 1;
  target.height = output ? std::max(output->height, 1) : 1;
  target.format = scene.hdr ? TextureFormat::Rgba16f : TextureFormat::Rgba8;
  target.screenBound = true;
  target.screenRoot = true;
  return target;
}

}  // namespace

void AddColourOptions(ParseContext& ctx, const WeUserOptions& options) {
  Scene& scene = *ctx.scene;
  const float brightness = options.brightness / 50, contrast = options.contrast / 50;
  const float saturation = options.saturation / 50, hue = options.hueShift / 100 - 0.5f;
  const float filterStrength = options.filterStrength / 100;
  const bool filtered = !options.imageFilter.empty() && filterStrength > 0;
  scene.colourAdjusted = options.colorEnabled && (brightness != 1 || contrast != 1 || saturation != 1 || hue != 0);
  scene.imageFilter = filtered ? options.imageFilter : "";
  if (!scene.colourAdjusted && !filtered) return;

  UndoList undo;
  PutSceneRenderTarget(scene, undo, kAdjustedPicture, AdjustedPictureTarget(scene));
  std::vector<std::string> inputs{std::string(kOutputTarget)};
  std::map<std::string, int> combos;
  if (scene.colourAdjusted) combos["COL"] = 1;
  if (filtered) {
    inputs.push_back("lut/" + options.imageFilter);
    combos["LUT"] = 1;
  }
  const auto pass =
      BuildBloomPass(ctx, "ccsimple", inputs, kAdjustedPicture, 0,
                     {{"g_Params", {brightness * brightness, std::sqrt(contrast), std::sqrt(saturation), hue}},
                      {"g_LutParams", filterStrength}},
                     nullptr, combos, &undo);
  if (!pass) {
    ZLOG_ERROR("the colour options and image filter are not drawn: ccsimple did not load");
    RunUndo(undo);
    return;
  }
  auto process = std::make_shared<ScenePostProcess>();
  process->name = "__ccsimple";
  process->steps = {*pass, ScenePostProcessCopy{kAdjustedPicture, std::string(kOutputTarget)}};
  scene.postProcess.push_back(std::move(process));
}

}  // namespace zadaradud
