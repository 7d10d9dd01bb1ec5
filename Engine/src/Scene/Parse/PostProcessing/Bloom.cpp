#include "Scene/Parse/PostProcessing/Bloom.h"

#include <string>
#include <utility>

#include "Runtime/GeneralSettings.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/PostProcessing/BloomBindings.h"
#include "Scene/Parse/PostProcessing/HdrBloom.h"
#include "Scene/Parse/PostProcessing/PostProcessChain.h"
#include "Scene/Parse/wpscene/WPSceneGeneral.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

bool BuildPlainBloom(PostProcessChain& chain, const wpscene::WPSceneGeneral& general, BloomBindings* bindings) {
  const std::string picture(kOutputTarget), quarter = "_rt_bloom_mip1", eighth = "_rt_bloom_mip2",
                                            blurred = "_rt_bloom_blur";
  chain.addTarget(quarter, 0.25);
  chain.addTarget(eighth, 0.125);
  chain.addTarget(blurred, 0.125);
  chain.addTarget(kBloomCombined, 1);

  const auto first = chain.addPass("downsample_quarter_bloom", {picture}, quarter, 0,
                                   {{"g_BloomStrength", general.bloomstrength},
                                    {"g_BloomThreshold", general.bloomthreshold},
                                    {"g_BloomTint", ShaderValue(general.bloomtint)}});
  const PostProcessChain::Constants glow{{"g_GlowStep", {0, 0, 0, 0}}};  // follows the picture's size
  if (!first || !chain.addPass("downsample_eighth_blur_v", {quarter}, eighth, 0, glow) ||
      !chain.addPass("blur_h_bloom", {eighth}, blurred, 0, glow) ||
      !chain.addPass("combine_ldr", {picture, blurred}, kBloomCombined))
    return false;
  chain.show(kBloomCombined);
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
bool BuildHdrOutput(PostProcessChain& chain, BloomBindings* bindings) {
  chain.addTarget(kBloomCombined, 1);
  if (!chain.addPass("combine_srgb", {std::string(kOutputTarget)}, kBloomCombined)) return false;
  chain.show(kBloomCombined);
  chain.ctx.scene->hdrOutput = true;
  chain.ctx.scene->headroomMaterial.reset();
  if (!bindings) return true;
  bindings->hdr = true;
  bindings->levels = 0;
  bindings->material.reset();
  bindings->scatterMaterials.clear();
  return true;
}

// What only the bloom before this one drew into becomes what it was without any.
void GiveBackTargets(Scene& scene, PreviousTargets replaced, BloomBindings& bindings) {
  PreviousTargets& before = bindings.previousTargets;
  std::erase_if(before, [&](const auto& target) {
    if (replaced.contains(target.first)) return false;
    RestoreSceneRenderTarget(scene, target.first, target.second);
    return true;
  });
  before.merge(replaced);
}

}  // namespace

bool BuildBloom(ParseContext& ctx, const wpscene::WPSceneGeneral& general, bool wanted,
                const std::shared_ptr<BloomBindings>& bindings) {
  const Scene& scene = *ctx.scene;
  if (!wanted && !scene.hdr) return false;
  wpscene::WPSceneGeneral current = general;
  if (bindings) bindings->CopyTo(current);
  if (scene.runtime) scene.runtime->general->CopySceneGeneralSettings(current);

  PostProcessChain chain(ctx);
  const char* name = "__hdr_output";
  bool built = false;
  if (!scene.hdr) {
    name = "__bloom";
    built = BuildPlainBloom(chain, current, bindings.get());
  } else if (wanted) {
    name = "__hdr_bloom";
    built = BuildHdrBloom(chain, current, bindings.get());
  } else {
    built = BuildHdrOutput(chain, bindings.get());
  }
  if (!built) return false;
  PreviousTargets replaced = chain.install(name);
  if (bindings) GiveBackTargets(*ctx.scene, std::move(replaced), *bindings);
  return true;
}

}  // namespace zadaradud
