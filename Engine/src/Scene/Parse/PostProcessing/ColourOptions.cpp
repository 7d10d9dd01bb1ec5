#include "Scene/Parse/PostProcessing/ColourOptions.h"

#include <cmath>
#include <string>
#include <vector>

#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/PostProcessing/PostProcessChain.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"
#include "Scene/WeUserOptions.h"
#include "Utils/Log.h"

namespace zadaradud {

void AddColourOptions(ParseContext& ctx, const WeUserOptions& options) {
  Scene& scene = *ctx.scene;
  const float brightness = options.brightness / 50, contrast = options.contrast / 50;
  const float saturation = options.saturation / 50, hue = options.hueShift / 100 - 0.5f;
  const float filterStrength = options.filterStrength / 100;
  const bool filtered = !options.imageFilter.empty() && filterStrength > 0;
  scene.colourAdjusted = options.colorEnabled && (brightness != 1 || contrast != 1 || saturation != 1 || hue != 0);
  scene.imageFilter = filtered ? options.imageFilter : "";
  if (!scene.colourAdjusted && !filtered) return;

  const std::string adjusted = "_rt_ccsimple";
  std::vector<std::string> inputs{std::string(kOutputTarget)};
  PostProcessChain::Combos combos;
  if (scene.colourAdjusted) combos["COL"] = 1;
  if (filtered) {
    inputs.push_back("lut/" + options.imageFilter);
    combos["LUT"] = 1;
  }
  PostProcessChain chain(ctx);
  chain.addTarget(adjusted, 1);
  if (!chain.addPass("ccsimple", inputs, adjusted, 0,
                     {{"g_Params", {brightness * brightness, std::sqrt(contrast), std::sqrt(saturation), hue}},
                      {"g_LutParams", filterStrength}},
                     combos)) {
    ZLOG_ERROR("the colour options and image filter are not drawn: ccsimple did not load");
    return;
  }
  chain.show(adjusted);
  chain.install("__ccsimple");
}

}  // namespace zadaradud
