// Why a draw's uniforms may change by themselves.
#include "Scene/Uniforms/UniformGroups.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"

namespace zadaradud {

std::uint32_t WPShaderValueUpdater::FrameVaryingUniforms(const SceneNode* node, std::uint32_t pass,
                                                         std::string_view camera) {
  const UniformRecords::Draw record = records_.Find(node, pass);
  if (!record.info) return 63;  // for any of the reasons
  const WPUniformInfo& info = *record.info;
  const bool parallax = info.Has(BuiltIn::ParallaxPosition) || ParallaxMovesDraw(*node, pass, camera, record);
  return (info.HasAny(uniforms::kRunTime) ? 1u : 0u) | (info.HasAny(uniforms::kTimeOfDay) ? 2u : 0u) |
         (info.HasAny(uniforms::kPointer) ? 4u : 0u) | (parallax ? 8u : 0u) |
         (info.HasAny(uniforms::kPose) ? 16u : 0u) | (info.HasAny(uniforms::kSound) ? 32u : 0u);
}

}  // namespace zadaradud
