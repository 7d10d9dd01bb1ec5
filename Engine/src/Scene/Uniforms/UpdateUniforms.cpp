// The values that one draw's built-in uniforms get this frame.
#include "Runtime/Events/AudioResponse.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/BehindTarget.h"
#include "Scene/ProjectionOf.h"
#include "Scene/Uniforms/DrawnWith.h"
#include "Scene/Uniforms/FacingUniforms.h"
#include "Scene/Uniforms/LightPacking.h"
#include "Scene/Uniforms/MatrixUniforms.h"
#include "Scene/Uniforms/PoseUniforms.h"
#include "Scene/Uniforms/SoundUniforms.h"
#include "Scene/Uniforms/SpriteUniforms.h"
#include "Scene/Uniforms/UniformDraw.h"
#include "Scene/Uniforms/UniformFrame.h"
#include "Scene/Uniforms/UniformGroups.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"

namespace zadaradud {
namespace {

void SendClocks(const UniformDraw& draw) {
  const UniformFrame& frame = draw.frame;
  draw.Send(BuiltIn::Time, static_cast<float>(draw.scene.runTime));
  draw.Send(BuiltIn::Frametime, static_cast<float>(draw.scene.frameTime));
  draw.Send(BuiltIn::DayTime, static_cast<float>(frame.dayFraction));
  draw.Send(BuiltIn::Daytime, static_cast<float>(frame.dayFraction));
}

// Whether the shader has matrices that lead back from the screen. They know only the part of the picture that is drawn.
bool AsksMatrices(const UniformDraw& draw) {
  return draw.info.HasAny(uniforms::kProjectedLayer) ||
         (draw.info.Has(BuiltIn::ModelViewProjectionMatrixInverse) && IsInScene(draw.node, draw.camera));
}

void SendPointer(const UniformDraw& draw) {
  const UniformFrame& frame = draw.frame;
  const bool windowed = AsksMatrices(draw);
  const auto seen = [&](const Vector2f& point) {
    return windowed ? InWindow(draw.scene, point.Cast<double>()).Cast<float>() : point;
  };
  draw.Send(BuiltIn::PointerPosition, seen(frame.pointer));
  draw.Send(BuiltIn::PointerPositionLast, seen(frame.lastPointer));
  draw.Send(BuiltIn::PointerState, [&] { return PointerState(frame); });
}

void SendScreen(const UniformDraw& draw) {
  const UniformFrame& frame = draw.frame;
  const auto width = static_cast<float>(frame.screenSize[0]), height = static_cast<float>(frame.screenSize[1]);
  draw.Send(BuiltIn::TextureReductionScale, 1.0f);
  draw.Send(BuiltIn::Screen, Vector3f{width, height, width / height});
  draw.Send(BuiltIn::TexelSize, Vector2f{1 / width, 1 / height});
  draw.Send(BuiltIn::TexelSizeHalf, Vector2f{0.5f / width, 0.5f / height});
  draw.Send(BuiltIn::DrawnTexelSize, frame.texelSize);
}

// The sizes of the targets that the draw samples; other textures' sizes are constants of the material.
void SendTargetSizes(const UniformDraw& draw) {
  if (!draw.data) return;
  for (const auto& [slot, name] : draw.data->textureBindings) {
    const SceneRenderTarget* const target = slot < kTextureSlots ? draw.scene.FindRenderTarget(name) : nullptr;
    if (!target) continue;
    const auto width = static_cast<float>(target->width), height = static_cast<float>(target->height);
    const TextureUniformNames& names = TextureUniforms(slot);
    if (draw.info.Has(OfTexture(slot, TextureFact::Resolution)))
      draw.Set(names.resolution, Vector4f{width, height, width, height});
    if (draw.info.Has(OfTexture(slot, TextureFact::MipMapInfo)))
      draw.Set(names.mipMapInfo, static_cast<float>(target->mipLevels));
    if (draw.info.Has(OfTexture(slot, TextureFact::Texel)) && width >= 1 && height >= 1)
      draw.Set(names.texel, Vector4f{1 / width, 1 / height, width, height});
  }
}

// What there is to do for the uniforms of a draw. In this order, because a later value may replace an earlier one.
struct Step {
  WPUniformInfo uniforms;
  SendUniforms send;
};
constexpr Step kSteps[] = {
    {uniforms::kPuppet, SendPuppet},
    {{BuiltIn::BlendMap}, SendBlendMap},
    {uniforms::kClocks, SendClocks},
    {uniforms::kPointer, SendPointer},
    {uniforms::kScreen, SendScreen},
    {uniforms::kView, SendView},
    {uniforms::kPlace, SendModel},
    {uniforms::kModelForLighting, SendModelForLighting},
    {uniforms::kLayer, SendLayer},
    {uniforms::kVolumetricLight, SendVolumetricLight},
    {uniforms::kTextures, SendTargetSizes},
    {uniforms::kOrientation, SendOrientation},
    {uniforms::kEye, SendEye},
    {uniforms::kLights, SendLights},
    {uniforms::kSound, SendSound},
};

}  // namespace

Vector4f PointerState(const UniformFrame& frame) {
  const bool down = (frame.buttons & 1) != 0, pressed = down && (frame.lastButtons & 1) == 0;
  return {float(down), float(down), float(pressed), 0};
}

// Notes the steps that the shader needs, so that a frame goes through them alone.
void WPShaderValueUpdater::InitUniforms(SceneNode* node, std::uint32_t pass, const WPUniformInfo& declared) {
  if (!node) return;
  if (declared.HasAny(uniforms::kSound) && scene_.runtime) scene_.runtime->audio->MarkSceneRequiresAudioResponse();
  UniformRecords::Pass& record = records_.NodeOf(node).At(pass);
  record.info = declared;
  record.steps.clear();
  for (const Step& step : kSteps)
    if (declared.HasAny(step.uniforms)) record.steps.push_back(step.send);
}

void WPShaderValueUpdater::UpdateUniforms(SceneNode* node, std::uint32_t pass, Sprites& sprites,
                                          const SetUniform& set) {
  const SceneMaterial* const material = node ? MaterialOf(*node, pass) : nullptr;
  const SceneCamera* const camera = material ? CameraNamed(scene_, node->camera) : nullptr;
  if (!camera || !set) return;
  if (!sprites.empty()) UpdateSprites(scene_, *node, sprites, set);

  const UniformRecords::Draw& record = records_.FindNext(node, pass);
  if (!record.info) return;
  const bool readsBackground = ReadsBackground(material);
  const bool inScene = IsInScene(*node, *camera);
  frame_.view.LookThrough(*camera, scene_, inScene);

  const UniformDraw draw{
      .scene = scene_,
      .frame = frame_,
      .node = *node,
      .material = *material,
      .camera = *camera,
      .data = record.data,
      .info = *record.info,
      .set = set,
      .buffer = frame_.buffer,
      .readsBackground = readsBackground,
      .parallax = inScene ? DrawParallax(*node, record.data, readsBackground) : Vector3d{},
  };
  draw.Send(BuiltIn::ParallaxPosition, [&] { return ParallaxPosition(); });
  for (const SendUniforms send : record.steps) send(draw);
}

}  // namespace zadaradud
