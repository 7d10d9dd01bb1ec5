// What a draw's uniforms depend on, so that the renderer can keep draws whose inputs did not change.
#include "Scene/Parse/Uniforms/SoundUniforms.h"
#include "Scene/Parse/WPShaderValueUpdater.h"
#include "Scene/RenderGraph/StaticHash.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

constexpr std::uint32_t kEverything = 63;

constexpr WPUniformInfo kMovedByParallax{BuiltIn::ModelMatrix, BuiltIn::ModelMatrixInverse,
                                         BuiltIn::ModelViewProjectionMatrix, BuiltIn::ModelViewProjectionMatrixInverse};
constexpr WPUniformInfo kPose{BuiltIn::Bones, BuiltIn::BonesAlpha, BuiltIn::Morphs, BuiltIn::BlendMap};
constexpr WPUniformInfo kPointer{BuiltIn::PointerPosition, BuiltIn::PointerPositionLast, BuiltIn::PointerState};
constexpr WPUniformInfo kFourLights{BuiltIn::LightsPosition, BuiltIn::LightsColorPremultiplied,
                                    BuiltIn::LightsColorRadius};

// They follow more than the transforms of the draw's nodes.
constexpr WPUniformInfo kOtherInputs{BuiltIn::EyePosition,
                                     BuiltIn::ViewForward,
                                     BuiltIn::ViewUp,
                                     BuiltIn::ViewRight,
                                     BuiltIn::OrientationUp,
                                     BuiltIn::OrientationRight,
                                     BuiltIn::OrientationForward,
                                     BuiltIn::LightsPosition,
                                     BuiltIn::LightsColorPremultiplied,
                                     BuiltIn::LightsColorRadius,
                                     BuiltIn::LightArrays,
                                     BuiltIn::ShadowFeatures,
                                     BuiltIn::Bones,
                                     BuiltIn::BonesAlpha,
                                     BuiltIn::Morphs,
                                     BuiltIn::BlendMap,
                                     BuiltIn::PointerPosition,
                                     BuiltIn::PointerPositionLast,
                                     BuiltIn::PointerState,
                                     BuiltIn::ParallaxPosition};
constexpr WPUniformInfo kNodeMatrices{BuiltIn::ModelMatrix,
                                      BuiltIn::AltModelMatrix,
                                      BuiltIn::AltNormalModelMatrix,
                                      BuiltIn::ModelMatrixInverse,
                                      BuiltIn::ModelViewProjectionMatrix,
                                      BuiltIn::ModelViewProjectionMatrixInverse,
                                      BuiltIn::NormalModelMatrix};
constexpr WPUniformInfo kLayerMatrices{BuiltIn::LayerModelMatrix,
                                       BuiltIn::EffectModelMatrix,
                                       BuiltIn::EffectModelViewProjectionMatrix,
                                       BuiltIn::EffectModelViewProjectionMatrixInverse,
                                       BuiltIn::EffectTextureProjectionMatrix,
                                       BuiltIn::EffectTextureProjectionMatrixInverse};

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

std::string_view CameraName(const SceneNode& node, std::string_view name) { return name.empty() ? node.camera : name; }

}  // namespace

// How deep the draw lies for the parallax of the scene's layers; zero for one that stays where it is.
Vector2f WPShaderValueUpdater::MovedDepth(const SceneNode& node, std::uint32_t pass, std::string_view cameraName,
                                          const UniformRecords::Draw& record) const {
  if (!FollowsPointer() || cameraParallaxAmount == 0 || !record.data || !record.info) return {};
  if (!record.info->HasAny(kMovedByParallax)) return {};
  const std::string_view name = CameraName(node, cameraName);
  const SceneCamera* const camera = CameraNamed(name);
  if (!camera || name == "effect" || camera->noParallax) return {};
  const SceneMaterial* const material = MaterialOf(node, pass);
  return EffectiveParallaxDepth(node, record.data, material && ReadsBackground(*material));
}

std::uint32_t WPShaderValueUpdater::FrameVaryingUniforms(const SceneNode* node, std::uint32_t pass,
                                                         std::string_view camera) {
  const UniformRecords::Draw record = records_.Find(node, pass);
  if (!record.info) return kEverything;
  const WPUniformInfo& info = *record.info;
  const bool parallax = info.Has(BuiltIn::ParallaxPosition) || MovedDepth(*node, pass, camera, record) != Vector2f{};
  return (info.HasAny({BuiltIn::Time, BuiltIn::Frametime}) ? 1u : 0u) |
         (info.HasAny({BuiltIn::DayTime, BuiltIn::Daytime}) ? 2u : 0u) | (info.HasAny(kPointer) ? 4u : 0u) |
         (parallax ? 8u : 0u) | (info.HasAny(kPose) ? 16u : 0u) | (info.HasAny(kSoundUniforms) ? 32u : 0u);
}

DrawTransformInputs WPShaderValueUpdater::TransformInputs(const SceneNode* node, std::uint32_t pass,
                                                          std::string_view cameraName, const HasUniform& has) {
  constexpr DrawTransformInputs everything;
  const SceneMaterial* const material = node ? MaterialOf(*node, pass) : nullptr;
  if (!material || !has || ReadsBackground(*material)) return everything;
  const std::string_view name = CameraName(*node, cameraName);
  const SceneCamera* const camera = CameraNamed(name);
  if (!camera || (!camera->noParallax && name != "effect")) return everything;
  const WPShaderValueData* const data = records_.Find(node, pass).data;
  if (data && data->volumetricLight) return everything;
  const WPUniformInfo info = UniformInfoOf(has);
  if (info.HasAny(kOtherInputs)) return everything;

  const bool ownPlace = info.HasAny(kNodeMatrices) && !camera->noParallax;
  if (!info.HasAny(kLayerMatrices)) return {ownPlace, false, nullptr};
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
  if (record.info->HasAny(kFourLights)) {
    const LightPacking::FourLights& four = lights_.Four(scene_);
    hash.Add(four.positions);
    hash.Add(four.premultiplied);
    hash.Add(four.colourRadius);
  }
  if (record.info->Has(BuiltIn::LightArrays))
    for (const LightPacking::Array& array : lights_.Arrays(scene_)) hash.Add(array.values);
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
  if (record.info->Has(BuiltIn::PointerState)) hash.Add(PointerStateValue(frame_).values());
  if (record.info->Has(BuiltIn::ParallaxPosition)) hash.Add(ParallaxPosition());
  if (const Vector2f depth = MovedDepth(*node, pass, camera, record); depth != Vector2f{}) {
    hash.Add(frame_.smoothedPointer);
    hash.Add(depth);
    hash.Add({cameraParallaxAmount, cameraParallaxMouseInfluence});
  }
  return hash.Result();
}

std::pair<std::uint64_t, bool> WPShaderValueUpdater::AudioStateHash(const SceneNode* node, std::uint32_t pass) {
  const UniformRecords::Draw record = records_.Find(node, pass);
  if (!record.info) return {0, false};
  return {record.info->HasAny(kSoundUniforms) ? SoundStateHash(*record.info, Sound()) : 0, true};
}

}  // namespace zadaradud
