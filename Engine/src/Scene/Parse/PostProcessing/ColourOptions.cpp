#include "Scene/Parse/PostProcessing/ColourOptions.h"

#include <cmath>
#include <vector>

#include "Scene/IImageParser.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/PostProcessing/PostProcessChain.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/ScenePostProcess.h"
#include "Scene/TargetNames.h"
#include "Scene/WeUserOptions.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

constexpr const char* kPassName = "__ccsimple";

// What the sliders mean to the pass: 1, or 0 for the hue, where they change nothing.
struct Adjustment {
  explicit Adjustment(const WeUserOptions& options)
      : brightness(options.brightness / 50),
        contrast(options.contrast / 50),
        saturation(options.saturation / 50),
        hue(options.hueShift / 100 - 0.5f) {}

  float brightness, contrast, saturation, hue;
};

void WriteOptions(const WeUserOptions& options, SceneMaterial& material) {
  const Adjustment by(options);
  material.constants["g_Params"] = {by.brightness * by.brightness, std::sqrt(by.contrast), std::sqrt(by.saturation),
                                    by.hue};
  material.constants["g_LutParams"] = options.filterStrength / 100;
}

}  // namespace

ColourPassShape ColourPassShapeOf(const WeUserOptions& options) {
  const Adjustment by(options);
  ColourPassShape shape;
  shape.adjusts = options.colorEnabled && (by.brightness != 1 || by.contrast != 1 || by.saturation != 1 || by.hue != 0);
  if (options.filterStrength > 0) shape.filter = options.imageFilter;
  return shape;
}

void AddColourOptions(ParseContext& ctx, const WeUserOptions& options) {
  ColourPassShape shape = ColourPassShapeOf(options);
  ctx.scene->colourAdjusted = shape.adjusts;
  ctx.scene->imageFilter = shape.filter;
  if (!shape.filter.empty() && ctx.scene->imageSource->ParseHeader("lut/" + shape.filter).sliceCount < 2) {
    ZLOG_ERROR("there is no colour table \"%s\", so the picture is shown without the image filter",
               shape.filter.c_str());
    shape.filter.clear();
  }
  if (shape == ColourPassShape{}) return;

  const std::string adjusted = "_rt_ccsimple";
  std::vector<std::string> inputs{std::string(kOutputTarget)};
  PostProcessChain::Combos combos;
  if (ctx.scene->hdrOutput) combos["LINEAR"] = 1;
  if (shape.adjusts) combos["COL"] = 1;
  if (!shape.filter.empty()) {
    inputs.push_back("lut/" + shape.filter);
    combos["LUT"] = 1;
  }
  PostProcessChain chain(ctx);
  chain.addTarget(adjusted, 1);
  const auto material = chain.addPass("ccsimple", inputs, adjusted, 0, {}, combos);
  if (!material) {
    ZLOG_ERROR("the colour options and image filter are not drawn: ccsimple did not load");
    return;
  }
  WriteOptions(options, *material);
  chain.show(adjusted);
  chain.install(kPassName);
}

void UpdateColourOptions(const Scene& scene, const WeUserOptions& options) {
  for (const auto& process : scene.postProcess) {
    if (process->name != kPassName || process->steps.empty()) continue;
    const auto* pass = std::get_if<ScenePostProcessPass>(&process->steps.front());
    if (const auto material = pass ? pass->node->mesh->FirstMaterial() : nullptr) WriteOptions(options, *material);
  }
}

}  // namespace zadaradud
