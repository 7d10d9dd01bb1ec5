#include "Scene/Parse/PostProcessing/HdrBloom.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <stdexcept>
#include <string>

#include "Fs/VFS.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/PostProcessing/BloomBindings.h"
#include "Scene/Parse/PostProcessing/PostProcessChain.h"
#include "Scene/Parse/wpscene/WPSceneGeneral.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

using Materials = std::vector<std::weak_ptr<SceneMaterial>>;

const ShaderValue kSetByRenderer{0, 0, 0, 0};  // "g_RenderVar0" follows the size of the pass's input

bool HasMaterial(const fs::VFS& vfs, const std::string& name) {
  const std::string path = "/assets/materials/util/" + name + ".json";
  if (!vfs.Locate(path)) return false;
  const auto file = vfs.Open(path);
  return file && !file->ReadAllStr().empty();
}

std::string Level(std::int32_t i) { return "_rt_hdr_bloom_" + std::to_string(i); }

bool AddDownsamples(PostProcessChain& chain, std::int32_t levels) {
  for (std::int32_t i = 1; i < levels; ++i)
    if (!chain.addPass("hdr_downsample", {Level(i - 1)}, Level(i), 1, {{"g_RenderVar0", kSetByRenderer}})) return false;
  return true;
}

// The two smallest levels are spread over the most pixels, so they are worth the smoother material.
bool AddUpsamples(PostProcessChain& chain, std::int32_t levels, float scatter, Materials& materials) {
  const std::string smooth = HasMaterial(*chain.ctx.vfs, "hdr_upsample_cubic") ? "hdr_upsample_cubic" : "hdr_upsample";
  for (std::int32_t i = levels; i >= 2; --i) {
    const auto material = chain.addPass(i > levels - 2 ? smooth : "hdr_upsample", {Level(i - 1)}, Level(i - 2), 0.5f,
                                        {{"g_RenderVar0", kSetByRenderer}, {"g_BloomScatter", scatter}});
    if (!material) return false;
    materials.push_back(material);
  }
  return true;
}

}  // namespace

std::int32_t HDRBloomLevels(std::int32_t iterations, const Scene& scene) {
  const SceneRenderTarget* const output = scene.FindRenderTarget(kOutputTarget);
  const int width = output && output->width >= 1 ? output->width : scene.canvasSize[0];
  const int height = output && output->height >= 1 ? output->height : scene.canvasSize[1];
  const auto smaller = static_cast<unsigned>(std::max(std::min(width, height), 1));
  const int halvings = std::clamp(static_cast<int>(std::bit_width(smaller)) - 1, 1, 8);
  return std::max(std::min(halvings, iterations), 1);
}

bool BuildHdrBloom(PostProcessChain& chain, const wpscene::WPSceneGeneral& general, BloomBindings* bindings) {
  Scene& scene = *chain.ctx.scene;
  const std::string combine = scene.extendedDynamicRange ? "combine_dhdr_upsample" : "combine_hdr_upsample";
  for (const std::string& name :
       {std::string("hdr_downsample_bloom"), std::string("hdr_downsample"), std::string("hdr_upsample"), combine})
    if (!HasMaterial(*chain.ctx.vfs, name)) throw std::runtime_error("HDR bloom needs the material " + name);

  const std::int32_t levels = HDRBloomLevels(general.bloomhdriterations, scene);
  for (std::int32_t i = 0; i < levels; ++i) chain.addTarget(Level(i), std::ldexp(1.0, -i - 1), SizeRounding::Down);
  chain.addTarget(kBloomCombined, 1);

  const float strength = NormalisedHdrStrength(general.bloomhdrstrength, general.bloomhdrscatter, levels);
  const auto first =
      chain.addPass("hdr_downsample_bloom", {std::string(kOutputTarget)}, Level(0), 1,
                    {{"g_RenderVar0", kSetByRenderer},
                     {"g_BloomStrength", strength},
                     {"g_BloomBlendParams", BloomBlendParams(general.bloomhdrthreshold, general.bloomhdrfeather)},
                     {"g_BloomTint", ShaderValue(general.bloomtint)}});
  Materials scatterMaterials;
  if (!first || !AddDownsamples(chain, levels) ||
      !AddUpsamples(chain, levels, general.bloomhdrscatter, scatterMaterials))
    return false;
  const auto last = chain.addPass(combine, {std::string(kOutputTarget), Level(0)}, kBloomCombined, 0,
                                  {{"g_RenderVar0", {1, std::max(scene.headroom, 1.0f) - 1, 0, 0}}});
  if (!last) return false;
  chain.show(kBloomCombined);

  scene.hdrOutput = true;
  scene.headroomMaterial = scene.extendedDynamicRange ? last : nullptr;
  if (bindings) {
    bindings->CopyFrom(general);
    bindings->hdr = true;
    bindings->levels = levels;
    bindings->material = first;
    bindings->scatterMaterials = std::move(scatterMaterials);
  }
  return true;
}

}  // namespace zadaradud
