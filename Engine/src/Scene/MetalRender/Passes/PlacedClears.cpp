#include "Scene/MetalRender/Passes/PlacedClears.h"

#include <algorithm>

#include "Scene/MetalRender/Shortcuts/PassList.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud::metal {
namespace {

// A clear of the scene's picture. One without a target when there is no picture.
ScenePassDescription ClearOfOutput(const Scene& scene, std::string name) {
  ScenePassDescription clear;
  clear.kind = MetalPassKind::Clear;
  clear.name = std::move(name);
  clear.loadAction = gpu::Load::Clear;
  clear.clearToSceneColor = true;
  clear.clearColor = {scene.clearColor[0], scene.clearColor[1], scene.clearColor[2], 1};
  const std::string_view output = scene.ResolveRenderTargetName(kOutputTarget);
  const SceneRenderTarget* const target = Find(scene.renderTargets, output);
  if (!target || target->width < 1 || target->height < 1) return clear;
  clear.target = output;
  clear.targetWidth = target->width;
  clear.targetHeight = target->height;
  return clear;
}

}  // namespace

bool AddClearOfEmptyScene(const Scene& scene, std::vector<ScenePassDescription>& passes) {
  ScenePassDescription clear = ClearOfOutput(scene, "empty scene output");
  if (!scene.clearEnabled) clear.loadAction = gpu::Load::Load;
  passes.push_back(std::move(clear));
  return !passes.back().target.empty();
}

void ClearSceneBeforeAnEarlyRead(const Scene& scene, std::vector<ScenePassDescription>& passes) {
  ScenePassDescription clear = ClearOfOutput(scene, "clear scene before its first reader");
  if (clear.target.empty()) return;
  const auto reads = [&](const ScenePassDescription& pass) { return Reads(pass, clear.target); };
  const auto first = std::ranges::find_if(
      passes, [&](const ScenePassDescription& pass) { return reads(pass) || pass.target == clear.target; });
  if (first == passes.end()) {  // only hidden layers draw, for one another: the screen is the first to read it
    if (scene.clearEnabled) passes.insert(passes.begin(), std::move(clear));
    return;
  }
  const bool readFirst = reads(*first);

  // Layers may change places while the scene runs. Then the clear is always there, and runs when it is needed.
  if (std::ranges::any_of(passes, [](const ScenePassDescription& pass) { return pass.owner != nullptr; })) {
    if (std::ranges::none_of(passes, reads)) return;
    clear.conditional = true;
    clear.enabled = readFirst;
    clear.sampleCount = rg::NormalizeSampleCount(Find(scene.renderTargets, clear.target)->sampleCount);
    passes.insert(passes.begin(), std::move(clear));
  } else if (readFirst) {
    passes.insert(first, std::move(clear));
  }
}

void PlaceMipmapGeneration(const Scene& scene, std::vector<ScenePassDescription>& passes) {
  StringMap<ScenePassDescription*> writers;  // of mipmapped targets, not read since
  const auto read = [&](std::string_view name) {
    const auto writer = writers.find(name);
    if (writer == writers.end()) return;
    writer->second->generateMipmaps = true;
    writers.erase(writer);
  };
  for (ScenePassDescription& pass : passes) {
    if (pass.kind == MetalPassKind::Copy) read(pass.source);
    for (const std::string& name : pass.textures) read(name);
    const SceneRenderTarget* const target = Find(scene.renderTargets, pass.target);
    if (target && target->mipLevels > 1) writers[pass.target] = &pass;
  }
  for (const auto& [name, writer] : writers) writer->generateMipmaps = true;
}

}  // namespace zadaradud::metal
