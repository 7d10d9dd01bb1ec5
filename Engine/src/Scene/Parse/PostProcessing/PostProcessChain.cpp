#include "Scene/Parse/PostProcessing/PostProcessChain.h"

#include <algorithm>

#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/PostProcessing/BuildBloomPass.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud {

void PostProcessChain::addTarget(const std::string& name, double factor, SizeRounding rounding) {
  Scene& scene = *ctx.scene;
  const SceneRenderTarget* const output = scene.FindRenderTarget(kOutputTarget);
  const int smallest = rounding == SizeRounding::Down ? 2 : 1;
  const auto side = [&](int whole) { return std::max(static_cast<int>(whole * factor), smallest); };
  SceneRenderTarget target;
  target.width = side(output ? output->width : 1);
  target.height = side(output ? output->height : 1);
  target.clearOnFirstUse = true;
  target.screenBound = target.screenRoot = true;
  target.scale = factor;
  target.sizeRounding = rounding;
  target.format = scene.hdr ? TextureFormat::Rgba16f : TextureFormat::Rgba8;
  PutSceneRenderTarget(scene, undo_, name, std::move(target), &previous_);
}

std::shared_ptr<SceneMaterial> PostProcessChain::addPass(const std::string& material,
                                                         const std::vector<std::string>& inputs,
                                                         const std::string& output, float texelStep,
                                                         const Constants& constants, const Combos& combos) {
  std::shared_ptr<SceneMaterial> made;
  auto pass = BuildBloomPass(ctx, material, inputs, output, texelStep, constants, &made, combos, &undo_);
  if (!pass) return nullptr;
  process_.steps.push_back(*std::move(pass));
  return made;
}

void PostProcessChain::show(const std::string& target) {
  process_.steps.push_back(ScenePostProcessCopy{target, std::string(kOutputTarget)});
}

PreviousTargets PostProcessChain::install(std::string name) {
  process_.name = std::move(name);
  ctx.scene->postProcess.push_back(std::make_shared<ScenePostProcess>(std::move(process_)));
  undo_.clear();
  return std::move(previous_);
}

}  // namespace zadaradud
