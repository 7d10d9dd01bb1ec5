#include "Shader/ToSceneMetalStage.h"

#include <algorithm>
#include <iterator>

namespace zadaradud::shader {
namespace {

MetalSlotKind SlotKind(std::uint32_t kind) {
  if (kind == 1) return MetalSlotKind::Texture;
  if (kind == 2) return MetalSlotKind::Sampler;
  return MetalSlotKind::Buffer;
}

}  // namespace

SceneMetalStage ToSceneMetalStage(const TranslatorShaderMetalStage& stage) {
  SceneMetalStage scene{.fragment = stage.kind == ShaderType::Fragment,
                        .source = stage.source,
                        .entryPoint = stage.entryPoint,
                        .languageVersion = stage.languageVersion,
                        .bindings = {},
                        .spirv = stage.spirv};
  for (const auto& [name, set, binding, slotKind, slot] : stage.bindings)
    scene.bindings.push_back({name, set, binding, SlotKind(slotKind), slot});
  return scene;
}

std::vector<SceneMetalStage> ToSceneMetalStages(const std::vector<TranslatorShaderMetalStage>& stages) {
  std::vector<SceneMetalStage> scene;
  std::ranges::transform(stages, std::back_inserter(scene), ToSceneMetalStage);
  return scene;
}

}  // namespace zadaradud::shader
