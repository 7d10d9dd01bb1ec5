#include "Scene/MetalRender/Passes/PassEncoder.h"

#include <algorithm>
#include <cmath>

#include "Scene/IsSeen.h"
#include "Scene/MetalRender/GpuLabels.h"
#include "Scene/MetalRender/Passes/WholeTextures.h"
#include "Scene/MetalRender/Videos/VideoPlaneDraw.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud::metal {
namespace {

void BindUniforms(gpu::RenderEncoder& encoder, StageIndices at, const gpu::Ref<gpu::Buffer>& buffer,
                  std::size_t offset) {
  if (at.vertex >= 0) encoder.setBuffer(gpu::Stage::Vertex, buffer, offset, std::uint32_t(at.vertex));
  if (at.fragment >= 0) encoder.setBuffer(gpu::Stage::Fragment, buffer, offset, std::uint32_t(at.fragment));
}

void BindTexture(gpu::RenderEncoder& encoder, StageIndices textureAt, StageIndices samplerAt,
                 const BoundTexture& bound) {
  const auto bind = [&](gpu::Stage stage, std::int32_t texture, std::int32_t sampler) {
    if (texture >= 0) encoder.setTexture(stage, bound.texture, std::uint32_t(texture));
    if (sampler >= 0) encoder.setSampler(stage, bound.sampler, std::uint32_t(sampler));
  };
  bind(gpu::Stage::Vertex, textureAt.vertex, samplerAt.vertex);
  bind(gpu::Stage::Fragment, textureAt.fragment, samplerAt.fragment);
}

bool Fits(const gpu::Texture& texture, MetalDescriptorBinding::Image wanted) {
  const gpu::TextureDesc& desc = texture.desc();
  const bool depth =
      desc.format == gpu::Format::D32F || desc.format == gpu::Format::D16 || desc.format == gpu::Format::D32F_S8;
  switch (wanted) {
    case MetalDescriptorBinding::Image::D2:
      return desc.type == gpu::TexType::D2;
    case MetalDescriptorBinding::Image::D3:
      return desc.type == gpu::TexType::D3;
    case MetalDescriptorBinding::Image::D2Multisample:
      return desc.type == gpu::TexType::D2MS && !depth;
    case MetalDescriptorBinding::Image::Depth:
      return desc.type == gpu::TexType::D2 && depth;
    case MetalDescriptorBinding::Image::Other:
      return true;
  }
  return true;
}

bool IsMirrored(const Matrix4d& place) { return linalg::Determinant(linalg::Linear(place)) < 0; }

// A layer that is mirrored by its scale, or by what it hangs on, turns its back faces to the viewer. Not to a
// composition that is mirrored with it.
bool IsInsideOut(const ScenePassDescription& draw) {
  if (draw.cullMode == gpu::Cull::None) return false;
  const SceneNode* const viewer = draw.composition;
  const bool seenWithIt = viewer && draw.camera == viewer->camera && IsMirrored(viewer->ShownTrans());
  return IsMirrored(draw.node->RenderTrans()) != seenWithIt;
}

std::int64_t Pixels(float share, std::int32_t side) {
  return std::llround(share * static_cast<float>(side));  // halves away from zero
}

}  // namespace

bool LayerIsDrawn(const ScenePassDescription& pass) {
  if (!pass.layerNode || pass.layerNode->VisibleInTree()) return true;
  if (pass.composition) return IsSeenIn(*pass.layerNode, *pass.composition);
  const bool ownPicture = !pass.target.empty() && pass.target != kOutputTarget && pass.target != kReflectionTarget;
  return ownPicture && IsSeenInPicture(*pass.layerNode);
}

bool PassDraws(const CompiledGraph& graph, std::size_t pass) {
  const ScenePassDescription& description = graph.passes[pass];
  const PreparedPass& prepared = graph.prepared[pass];
  return description.enabled && description.kind == MetalPassKind::Draw && prepared.pipeline &&
         !prepared.skipsUnproducedSlot && LayerIsDrawn(description);
}

bool PassEncoder::encode(gpu::CommandBuffer& commands, Scene& scene, std::size_t frameSlot, FrameWork& work,
                         std::string& error) {
  attachedDepths_.clear();
  const Frame frame{commands, scene, frameSlot, work};
  bool encoded = true;
  for (std::size_t step = 0; encoded && step < graph_.passes.size(); ++step) encoded = encodePass(frame, step, error);
  shortcuts_.trades().afterLastStep();
  close();  // after a failure too: a command buffer must not be dropped with a pass open
  return encoded;
}

bool PassEncoder::encodePass(const Frame& frame, std::size_t step, std::string& error) {
  if (const auto settling = shortcuts_.trades().beforeStep(step)) {
    if (!blit(frame, *settling, "settle copy trade", error)) return false;
    ++frame.work.settlings;
  }
  const std::size_t i = graph_.passAt(step);
  const ScenePassDescription& pass = graph_.passes[i];
  const PassOutcome& outcome = shortcuts_.outcome(i);
  if (!pass.enabled || !targets_.attachments(i).target || outcome.kept) return true;
  if (pass.kind == MetalPassKind::Copy) return encodeCopy(frame, i, error);
  if (outcome.renders()) {
    if (!enterRenderPass(frame, i, error)) return false;
    open_.ran(step);
    if (outcome.draws) draw(frame, i);
    frame.work.draws += outcome.draws;
  }
  return !pass.generateMipmaps || generateMipmaps(frame, i, error);
}

bool PassEncoder::encodeCopy(const Frame& frame, std::size_t i, std::string& error) {
  const ScenePassDescription& pass = graph_.passes[i];
  if (shortcuts_.copyIsElided(i) || !targets_.texture(pass.source)) return true;
  switch (shortcuts_.trades().atCopy(i, frame.work)) {
    case TextureTrades::CopyIs::Traded:
      return true;
    case TextureTrades::CopyIs::WithoutImage:
      error = "a pooled copy found no free image";
      return false;
    case TextureTrades::CopyIs::ToBeMade:
      break;
  }

  const gpu::Ref<gpu::Texture>& source = targets_.texture(pass.source);
  const gpu::Ref<gpu::Texture>& target = targets_.attachments(i).target;
  const gpu::TextureDesc &from = source->desc(), &to = target->desc();
  if (from.width == to.width && from.height == to.height && from.format == to.format) {
    if (!blit(frame, {source, target}, label(i), error)) return false;
  } else {
    close();
    if (!presentation_.encodeScaledCopy(frame.commands, source, target, GpuLabelsOn() ? "scaled " + label(i) : "")) {
      error = "an effect image could not be resampled";
      return false;
    }
    ++frame.work.renderPasses;
  }
  return !pass.generateMipmaps || generateMipmaps(frame, i, error);
}

bool PassEncoder::blit(const Frame& frame, const TextureTrades::Copy& copy, std::string_view label,
                       std::string& error) {
  close();
  ++frame.work.blits;
  if (EncodeCopy(frame.commands, copy.from, copy.to, label)) return true;
  error = "an effect image could not be copied";
  return false;
}

// Goes on in the open render pass, or opens one.
bool PassEncoder::enterRenderPass(const Frame& frame, std::size_t i, std::string& error) {
  const ScenePassDescription& pass = graph_.passes[i];
  const SceneTargets::PassAttachments bound = targets_.attachments(i);
  const bool multisampled = pass.sampleCount > 1 && !pass.depthOnly;
  const OpenRenderPass::Attachments attachments{multisampled ? targets_.multisampled(pass.target) : bound.target,
                                                bound.target, bound.depth};
  if (!attachments.colour) {
    error = "a multisampled pass lost its attachment";
    return false;
  }
  OpenRenderPass::Clearing clearing{.clears = pass.loadAction == gpu::Load::Clear};
  for (std::size_t c = 0; c < 4; ++c) clearing.colour[c] = pass.clearColor[static_cast<int>(c)];

  const bool mayJoin = GpuLabelSwitch() != GpuLabelMode::Split && !bound.readsItself;
  if (mayJoin && open_.accepts(attachments, clearing)) {
    open_.join(label(i));
    return true;
  }
  close();
  ++frame.work.renderPasses;
  const gpu::RenderPassDesc desc = describeRenderPass(frame, i, attachments);
  std::string label = this->label(i);
  if (!label.empty()) {
    const gpu::Load load = (pass.depthOnly ? desc.depth : desc.color).load;
    label += load == gpu::Load::Load ? " {load}" : load == gpu::Load::Clear ? " {clear}" : " {dontcare}";
  }
  if (!open_.open(frame.commands, desc, attachments, clearing, std::move(label))) {
    error = "a render pass could not be started";
    return false;
  }
  return true;
}

gpu::RenderPassDesc PassEncoder::describeRenderPass(const Frame& frame, std::size_t i,
                                                    const OpenRenderPass::Attachments& attachments) {
  const ScenePassDescription& pass = graph_.passes[i];
  gpu::RenderPassDesc desc;
  if (pass.depthOnly) {
    desc.depth = {.texture = attachments.target, .load = pass.loadAction, .clear = {pass.clearDepth}};
    return desc;
  }

  const bool multisampled = attachments.colour != attachments.target;
  desc.color.texture = attachments.colour;
  desc.color.load = pass.loadAction;
  for (std::size_t c = 0; c < 4; ++c) desc.color.clear[c] = pass.clearColor[static_cast<int>(c)];
  if (pass.loadAction != gpu::Load::DontCare && shortcuts_.outcome(i).overwrites) {
    desc.color.load = gpu::Load::DontCare;
    ++frame.work.overwrittenLoads;
  }
  if (multisampled) {
    desc.color.resolve = attachments.target;
    desc.color.store = shortcuts_.switches().storeElision ? gpu::Store::Unknown : gpu::Store::StoreAndResolve;
  }

  if (attachments.depth) {
    const bool attachedBefore = std::ranges::find(attachedDepths_, attachments.depth.get()) != attachedDepths_.end();
    if (!attachedBefore) attachedDepths_.push_back(attachments.depth.get());
    desc.depth = {
        .texture = attachments.depth, .load = attachedBefore ? gpu::Load::Load : gpu::Load::Clear, .clear = {1.0}};
    if (multisampled && pass.target == kOutputTarget) {
      desc.depth.resolve = targets_.texture(kVolumetricsDepthTarget);
      desc.resolveDepthMin = desc.depth.resolve != nullptr;
    }
    desc.depth.store = shortcuts_.switches().storeElision ? gpu::Store::Unknown
                       : desc.depth.resolve               ? gpu::Store::StoreAndResolve
                                                          : gpu::Store::Store;
  }
  return desc;
}

void PassEncoder::draw(const Frame& frame, std::size_t i) {
  const ScenePassDescription& description = graph_.passes[i];
  const PreparedPass& pass = graph_.prepared[i];
  const DrawGeometry& geometry = *pass.geometry;
  const VideoPlaneDraw* const planeDraw = pass.drawsVideoPlanes ? pass.videoPlane.get() : nullptr;
  gpu::RenderEncoder& encoder = open_.encoder();

  const auto& viewport = description.viewport;
  open_.setViewport(Pixels(viewport.x, description.targetWidth), Pixels(viewport.y, description.targetHeight),
                    Pixels(viewport.width, description.targetWidth), Pixels(viewport.height, description.targetHeight));
  encoder.setCull(description.cullMode);
  encoder.setWinding(IsInsideOut(description) ? gpu::Winding::Clockwise : gpu::Winding::CounterClockwise);
  encoder.setPipeline(planeDraw ? planeDraw->pipelinesBySampleCount.at(description.sampleCount) : pass.pipeline);
  open_.setDepthState(pass.depthState);
  encoder.setDepthBias(0, description.depthSlopeScale, description.depthBiasClamp);

  for (std::size_t array = 0; array < geometry.vertices.size(); ++array)
    encoder.setBuffer(gpu::Stage::Vertex, geometry.vertices[array][frame.slot], 0,
                      pass.vertices->layouts[array].buffer);
  if (planeDraw)
    BindUniforms(encoder, planeDraw->resources.uniformBuffer, planeDraw->uniformBuffers[frame.slot], 0);
  else if (pass.uniformLength != 0)
    BindUniforms(encoder, pass.uniformBuffer, graph_.uniforms[frame.slot], pass.uniformOffset);
  bindTextures(frame, description, pass);

  const gpu::Ref<gpu::Buffer>& indices = geometry.indices[frame.slot];
  if (indices && pass.drawRanges.empty()) {
    encoder.drawIndexed(pass.indexCount, pass.wideIndices, indices, 0);
  } else if (indices && pass.indexCount != 0) {
    const std::uint64_t indexSize = pass.wideIndices ? 4 : 2;
    for (const SceneMesh::DrawRange& range : pass.drawRanges)
      encoder.drawIndexed(range.indexCount, pass.wideIndices, indices, range.firstIndex * indexSize);
  } else {
    encoder.draw(gpu::Prim::TriangleStrip, 0, pass.vertexCount);
  }
  open_.drew();
}

void PassEncoder::bindTextures(const Frame& frame, const ScenePassDescription& description, const PreparedPass& pass) {
  gpu::RenderEncoder& encoder = open_.encoder();
  const VideoPlaneDraw* const planeDraw = pass.drawsVideoPlanes ? pass.videoPlane.get() : nullptr;
  for (std::size_t slot = 0; slot < pass.textureSlots.size(); ++slot) {
    const MetalRenderTextureSlotBinding& binding = (planeDraw ? planeDraw->resources.slots : pass.textureSlots)[slot];
    if (binding.texture.vertex < 0 && binding.texture.fragment < 0) continue;

    BoundTexture bound = textures_.shownCover(description, slot);
    if (planeDraw && planeDraw->slot == slot) {
      bound = {planeDraw->planes->luma, pass.samplers[slot]};
    } else if (!bound.texture && slot < 32 && (description.lightCookieSlots >> slot & 1)) {
      bound = textures_.lightCookie();
    } else if (!bound.texture) {
      const auto sprite = pass.spriteAnimations.find(slot);
      const std::int32_t picture = sprite == pass.spriteAnimations.end() ? -1 : ShownPicture(sprite->second);
      bound = {textures_.resolve(frame.scene, description.textures[slot], nullptr, picture), pass.samplers[slot]};
    }
    // A shader that gets no texture reads zeros. That serves for colours, but as a comparison it means shadow.
    if (bound.texture && !Fits(*bound.texture, binding.image))
      bound.texture = binding.image == MetalDescriptorBinding::Image::Depth ? textures_.emptyDepth() : nullptr;
    BindTexture(encoder, binding.texture, binding.sampler, bound);
  }
  // Else they would read what the draw before has bound there.
  for (const auto& [name, texture] : planeDraw ? planeDraw->resources.unknownTextures : pass.unknownTextures)
    BindTexture(encoder, texture, {}, {});
  if (planeDraw)
    BindTexture(encoder, planeDraw->resources.chromaTexture, planeDraw->resources.chromaSampler,
                {planeDraw->planes->chroma, planeDraw->chromaSampler});
}

bool PassEncoder::generateMipmaps(const Frame& frame, std::size_t pass, std::string& error) {
  const gpu::Ref<gpu::Texture>& target = targets_.attachments(pass).target;
  if (target->desc().levels < 2) return true;
  close();
  const auto blit = frame.commands.blit();
  if (!blit) {
    error = "the smaller versions of an effect image could not be made";
    return false;
  }
  if (GpuLabelsOn()) blit->setLabel("mipmaps after " + label(pass));
  ++frame.work.blits;
  blit->generateMipmaps(target);
  blit->end();
  return true;
}

std::string PassEncoder::label(std::size_t pass) const {
  if (!GpuLabelsOn()) return {};
  const gpu::Ref<gpu::Texture>& target = targets_.attachments(pass).target;
  return PassLabel(graph_.passes[pass], target->desc().format);
}

}  // namespace zadaradud::metal
