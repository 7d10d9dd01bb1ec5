#include "Scene/Parse/PostProcessing/Bloom.h"

#include "Runtime/GeneralSettings.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/PostProcessing/BloomBindings.h"
#include "Scene/Parse/PostProcessing/BloomChain.h"
#include "Scene/Parse/PostProcessing/HdrBloom.h"
#include "Scene/Parse/wpscene/WPSceneGeneral.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

bool BuildPlainBloom(BloomChain& chain, const wpscene::WPSceneGeneral& general, BloomBindings* bindings) {
  const std::string picture(kOutputTarget), quarter = "_rt_bloom_mip1", eighth = "_rt_bloom_mip2",
                                            blurred = "_rt_bloom_blur";
  chain.addTarget(quarter, 0.25);
  chain.addTarget(eighth, 0.125);
  chain.addTarget(blurred, 0.125);
  chain.addTarget(BloomChain::kCombined, 1);

  const auto first = chain.addPass("downsample_quarter_bloom", {picture}, quarter, 0,
                                   {{"g_BloomStrength", general.bloomstrength},
                                    {"g_BloomThreshold", general.bloomthreshold},
                                    {"g_BloomTint", ShaderValue(general.bloomtint)}});
  if (!first || !chain.addPass("downsample_eighth_blur_v", {quarter}, eighth) ||
      !chain.addPass("blur_h_bloom", {eighth}, blurred) ||
      !chain.addPass("combine_ldr", {picture, blurred}, BloomChain::kCombined))
    return false;
  chain.showCombined();
  if (!bindings) return true;
  bindings->hdr = false;
  bindings->strength = general.bloomstrength;
  bindings->threshold = general.bloomthreshold;
  bindings->tint = general.bloomtint;
  bindings->material = first;
  bindings->scatterMaterials.clear();
  return true;
}

// Only brings a picture in high dynamic range to the output.
bool BuildHdrOutput(BloomChain& chain, BloomBindings* bindings) {
  chain.addTarget(BloomChain::kCombined, 1);
  if (!chain.addPass("combine_srgb", {std::string(kOutputTarget)}, BloomChain::kCombined)) return false;
  chain.showCombined();
  chain.ctx.scene->hdrOutput = true;
  chain.ctx.scene->headroomMaterial.reset();
  if (!bindings) return true;
  bindings->hdr = true;
  bindings->levels = 0;
  bindings->material.reset();
  bindings->scatterMaterials.clear();
  return true;
}

}  // namespace

bool BuildBloom(ParseContext& ctx, const wpscene::WPSceneGeneral& general, bool wanted,
                const std::shared_ptr<BloomBindings>& bindings) {
  const Scene& scene = *ctx.scene;
  if (!wanted && !scene.hdr) return false;
  wpscene::WPSceneGeneral current = general;
  if (bindings) bindings->CopyTo(current);
  if (scene.runtime) scene.runtime->general->CopySceneGeneralSettings(current);

  BloomChain chain(ctx);
  if (!scene.hdr) {
    if (!BuildPlainBloom(chain, current, bindings.get())) return false;
    chain.install("__bloom", bindings.get());
  } else if (wanted) {
    if (!BuildHdrBloom(chain, current, bindings.get())) return false;
    chain.install("__hdr_bloom", bindings.get());
  } else {
    if (!BuildHdrOutput(chain, bindings.get())) return false;
    chain.install("__hdr_output", bindings.get());
  }
  return true;
}

}  // namespace zadaradud
