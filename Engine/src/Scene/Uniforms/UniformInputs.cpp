// What a draw's uniforms depend on, so that the renderer can keep draws whose inputs did not change.
#include "Runtime/Events/AudioResponse.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/BehindTarget.h"
#include "Scene/RenderGraph/StaticHash.h"
#include "Scene/Uniforms/DrawnWith.h"
#include "Scene/Uniforms/SoundUniforms.h"
#include "Scene/Uniforms/UniformGroups.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"

namespace zadaradud {
namespace {

constexpr std::uint32_t kEverything = 63;

// They follow more than the transforms of the draw's nodes.
constexpr WPUniformInfo kOtherInputs = uniforms::kEye | uniforms::kOrientation | uniforms::kLights | uniforms::kPose |
                                       uniforms::kPointer | WPUniformInfo{BuiltIn::ParallaxPosition};

// 0 stands for no dependency, so a state is never told by it.
class StateHash {
 public:
  void Add(std::span<const float> values) {
    hash_ = render::StaticHashBytes(hash_, values.data(), values.size_bytes());
    used_ = true;
  }
  void Add(const Vector2f& v) { Add(v.data); }
  std::uint64_t Result() const { return !used_ ? 0 : hash_ == 0 ? 1 : hash_; }

 private:
  std::uint64_t hash_ = 0;
  bool used_ = false;
};

}  // namespace

std::uint32_t WPShaderValueUpdater::FrameVaryingUniforms(const SceneNode* node, std::uint32_t pass,
                                                         std::string_view camera) {
  const UniformRecords::Draw record = records_.Find(node, pass);
  if (!record.info) return kEverything;
  const WPUniformInfo& info = *record.info;
  const bool parallax = info.Has(BuiltIn::ParallaxPosition) || ParallaxMovesDraw(*node, pass, camera, record);
  return (info.HasAny(uniforms::kRunTime) ? 1u : 0u) | (info.HasAny(uniforms::kTimeOfDay) ? 2u : 0u) |
         (info.HasAny(uniforms::kPointer) ? 4u : 0u) | (parallax ? 8u : 0u) |
         (info.HasAny(uniforms::kPose) ? 16u : 0u) | (info.HasAny(uniforms::kSound) ? 32u : 0u);
}

DrawTransformInputs WPShaderValueUpdater::TransformInputs(const SceneNode* node, std::uint32_t pass,
                                                          std::string_view cameraName, const WPUniformInfo& read) {
  constexpr DrawTransformInputs everything;
  const SceneMaterial* const material = node ? MaterialOf(*node, pass) : nullptr;
  if (!material || ReadsBackground(material)) return everything;
  const std::string_view name = cameraName.empty() ? std::string_view(node->camera) : cameraName;
  const SceneCamera* const camera = CameraNamed(scene_, name);
  if (!camera || (!camera->noParallax && name != "effect")) return everything;
  const WPShaderValueData* const data = records_.Find(node, pass).data;
  if (data && data->volumetricLight) return everything;
  if (read.HasAny(kOtherInputs)) return everything;

  const bool ownPlace = read.HasAny(uniforms::kModel) && !camera->noParallax;
  if (!read.HasAny(uniforms::kLayer)) return {ownPlace, false, nullptr};
  const SceneNode* const layer = data && data->layerNode ? data->layerNode : node;
  if (layer == node) return {true, true, nullptr};
  return {ownPlace, true, layer};
}

std::uint64_t WPShaderValueUpdater::LightStateHash(const SceneNode* node, std::uint32_t pass) {
  const UniformRecords::Draw record = records_.Find(node, pass);
  if (!record.info) return 0;
  if (!scene_.volumetricLights.empty() && record.data && record.data->volumetricLight)
    return record.data->volumetricLight->revision;

  StateHash hash;
  if (record.info->HasAny(uniforms::kFourLights)) {
    const LightPacking::FourLights& four = frame_.lights.Four(scene_);
    hash.Add(four.positions);
    hash.Add(four.premultiplied);
    hash.Add(four.colourRadius);
  }
  if (record.info->Has(BuiltIn::LightArrays))
    for (const LightPacking::Array& array : frame_.lights.Arrays(scene_)) hash.Add(array.values);
  if (record.info->Has(BuiltIn::ShadowFeatures)) {
    const SceneShadowState& shadows = scene_.shadows;
    for (const auto* values : {&shadows.projections, &shadows.rects, &shadows.pointProjections, &shadows.pointRects})
      hash.Add(*values);
  }
  return hash.Result();
}

std::uint64_t WPShaderValueUpdater::PointerStateHash(const SceneNode* node, std::uint32_t pass,
                                                     std::string_view camera) {
  const UniformRecords::Draw record = records_.Find(node, pass);
  if (!record.info) return 0;
  StateHash hash;
  if (record.info->HasAny({BuiltIn::PointerPosition, BuiltIn::PointerPositionLast})) hash.Add(frame_.pointer);
  if (record.info->Has(BuiltIn::PointerPositionLast)) hash.Add(frame_.lastPointer);
  if (record.info->Has(BuiltIn::PointerState)) hash.Add(PointerState(frame_).data);
  if (record.info->Has(BuiltIn::ParallaxPosition)) hash.Add(ParallaxPosition());
  if (const std::optional<Vector2f> depth = ParallaxMovesDraw(*node, pass, camera, record)) {
    hash.Add(frame_.smoothedPointer);
    hash.Add(*depth);
    hash.Add({cameraParallaxAmount, cameraParallaxMouseInfluence});
  }
  return hash.Result();
}

std::pair<std::uint64_t, bool> WPShaderValueUpdater::AudioStateHash(const SceneNode* node, std::uint32_t pass) {
  const UniformRecords::Draw record = records_.Find(node, pass);
  if (!record.info) return {0, false};
  if (!record.info->HasAny(uniforms::kSound)) return {0, true};
  if (scene_.runtime && !scene_.runtime->audio->AudioFrameBegun()) return {0, false};
  return {SoundStateHash(scene_, *record.info), true};
}

}  // namespace zadaradud
