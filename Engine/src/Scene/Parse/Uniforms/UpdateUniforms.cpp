// The values that one draw's built-in uniforms get this frame.
#include "Scene/Parse/Uniforms/FacingUniforms.h"
#include "Scene/Parse/Uniforms/LightPacking.h"
#include "Scene/Parse/Uniforms/MatrixUniforms.h"
#include "Scene/Parse/Uniforms/PoseUniforms.h"
#include "Scene/Parse/Uniforms/SoundUniforms.h"
#include "Scene/Parse/Uniforms/SpriteUniforms.h"
#include "Scene/Parse/Uniforms/UniformDraw.h"
#include "Scene/Parse/WPShaderValueUpdater.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

void SendClocks(const UniformDraw& draw, const UniformFrameState& frame) {
  draw.Send(BuiltIn::Time, static_cast<float>(draw.scene.runTime));
  draw.Send(BuiltIn::Frametime, static_cast<float>(draw.scene.frameTime));
  draw.Send(BuiltIn::DayTime, static_cast<float>(frame.dayFraction));
  draw.Send(BuiltIn::Daytime, static_cast<float>(frame.dayFraction));
}

void SendPointer(const UniformDraw& draw, const UniformFrameState& frame) {
  draw.Send(BuiltIn::PointerPosition, frame.pointer);
  draw.Send(BuiltIn::PointerPositionLast, frame.lastPointer);
  draw.Send(BuiltIn::PointerState, [&] { return PointerStateValue(frame); });
}

void SendScreen(const UniformDraw& draw, const UniformFrameState& frame) {
  const auto width = static_cast<float>(frame.screenSize[0]), height = static_cast<float>(frame.screenSize[1]);
  draw.Send(BuiltIn::TextureReductionScale, 1.0f);
  draw.Send(BuiltIn::Screen, Vector3f{width, height, width / height});
  draw.Send(BuiltIn::TexelSize, frame.texelSize);
  draw.Send(BuiltIn::TexelSizeHalf, frame.texelSize * 0.5f);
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
      draw.set(names.resolution, {width, height, width, height});
    if (draw.info.Has(OfTexture(slot, TextureFact::MipMapInfo)))
      draw.set(names.mipMapInfo, static_cast<float>(target->mipLevels));
    if (draw.info.Has(OfTexture(slot, TextureFact::Texel)) && width >= 1 && height >= 1)
      draw.set(names.texel, {1 / width, 1 / height, width, height});
  }
}

}  // namespace

ShaderValue PointerStateValue(const UniformFrameState& frame) {
  const bool down = (frame.buttons & 1) != 0, pressed = down && (frame.lastButtons & 1) == 0;
  return {float(down), float(down), float(pressed), 0};
}

void WPShaderValueUpdater::UpdateUniforms(SceneNode* node, std::uint32_t pass, Sprites& sprites,
                                          const SetUniform& set) {
  const SceneMaterial* const material = node ? MaterialOf(*node, pass) : nullptr;
  const SceneCamera* const camera = material ? CameraNamed(node->camera) : nullptr;
  if (!camera || !set) return;
  UpdateSprites(scene_, *node, sprites, set);

  const UniformRecords::Draw record = records_.Find(node, pass);
  if (!record.info) return;
  const UniformDraw draw{.scene = scene_,
                         .node = *node,
                         .material = *material,
                         .camera = *camera,
                         .data = record.data,
                         .info = *record.info,
                         .set = set,
                         .readsBackground = ReadsBackground(*material),
                         .inScene = !camera->noParallax && node->camera != "effect"};
  SendPose(draw, puppetFollowers_.ChannelWeights(node));
  SendClocks(draw, frame_);
  SendPointer(draw, frame_);
  draw.Send(BuiltIn::ParallaxPosition, [&] { return ParallaxPosition(); });
  SendScreen(draw, frame_);

  const Matrix4d& viewProjection = ViewProjection(draw);
  SendCameraMatrices(draw, viewProjection);
  SendModelMatrices(draw, viewProjection, MoveWithPointer(draw, *node));
  SendLayerMatrices(draw);
  SendVolumetricLight(draw);
  SendTargetSizes(draw);
  SendOrientation(draw);
  SendEye(draw);
  SendLights(draw, lights_);
  SendSound(draw, Sound());
}

Vector2d WPShaderValueUpdater::MoveWithPointer(const UniformDraw& draw, SceneNode& node) const {
  if (!draw.data || !FollowsPointer() || !draw.inScene) return {};
  const Vector2d offset = DrawParallaxOffset(node, ViewCamera(draw), draw.data, draw.readsBackground);
  KeepParallaxOffset(node, draw.camera, draw.data, draw.readsBackground, offset);
  return offset;
}

}  // namespace zadaradud
