#include "Scene/MetalRender/Shortcuts/PassSamples.h"

#include <algorithm>

#include "Scene/MetalRender/Draws/BlendState.h"
#include "Scene/MetalRender/Videos/VideoPlaneDraw.h"
#include "Scene/RenderGraph/DemandReasons.h"
#include "Scene/RenderGraph/StaticHash.h"
#include "Scene/SceneNode.h"

namespace zadaradud::metal {
namespace {

using render::PassEffect;

PassEffect EffectOf(const ScenePassDescription& pass, const PassOutcome& outcome) {
  if (pass.kind == MetalPassKind::Copy) return pass.enabled ? PassEffect::Replaces : PassEffect::None;
  if (!outcome.renders()) return pass.enabled && pass.generateMipmaps ? PassEffect::DrawsOver : PassEffect::None;
  if (outcome.replacesTarget()) return PassEffect::Replaces;
  return GoesOnWithOldPicture(pass) ? PassEffect::DrawsOver : PassEffect::Begins;
}

}  // namespace

bool GoesOnWithOldPicture(const ScenePassDescription& pass) {
  if (pass.kind != MetalPassKind::Draw || pass.loadAction == gpu::Load::Clear) return false;
  return pass.loadAction == gpu::Load::Load ||
         !BlendReplacesDestination(ToMetalBlendState(pass.blendMode, pass.alphaBlendRule));
}

class PassSamples::Hash {
 public:
  template <class... Numbers>
  void add(Numbers... numbers) {
    ((value = render::StaticHashMix(value, static_cast<std::uint64_t>(numbers))), ...);
  }
  void addBytes(const void* bytes, std::size_t size) { value = render::StaticHashBytes(value, bytes, size); }

  std::uint64_t value = 0xcbf29ce484222325;
};

const std::vector<PassSamples::Bytes>& PassSamples::readUniforms(const MetalShaderReflection& reflection) {
  const auto [entry, isNew] = readUniforms_.try_emplace(&reflection);
  std::vector<Bytes>& read = entry->second;
  if (!isNew || reflection.uniformBlocks.empty()) return read;
  const MetalUniformBlock& block = reflection.uniformBlocks.front();
  for (const auto& [name, member] : block.members)
    if (reflection.readsMember(name) && std::uint64_t{member.offset} + member.size <= block.size)
      read.push_back({member.offset, member.size});
  std::ranges::sort(read, {}, &Bytes::offset);
  return read;
}

void PassSamples::prepare(std::span<const std::uint32_t> demands) {
  inputs_.assign(graph_.passes.size(), {});
  readUniforms_.clear();
  for (std::size_t i = 0; i < graph_.passes.size(); ++i) {
    const ScenePassDescription& pass = graph_.passes[i];
    if (pass.kind != MetalPassKind::Draw) continue;
    Inputs& inputs = inputs_[i];
    inputs.uniforms = &readUniforms(*graph_.prepared[i].reflection);
    for (const auto* names : {&pass.textures, &pass.coverImages})
      for (const std::string& name : *names)
        if (textures_.mayBecomeAnother(name)) inputs.pictures.push_back(name);
    const auto isVideo = [&](const std::string& name) { return videos_.owns(name); };
    inputs.drawnAnew = (!switches_.videoReuse && std::ranges::any_of(inputs.pictures, isVideo)) ||
                       (!switches_.audioReuse && (demands[i] & shader_input::kAudioSpectrum));
  }
}

void PassSamples::beginFrame(const std::byte* uniforms) {
  uniforms_ = uniforms;
  ++frame_;
}

render::StaticPassSample PassSamples::otherSample(std::size_t pass, const PassOutcome& outcome) {
  return {render::StaticHashMix(frame_, ~std::uint64_t{pass}), EffectOf(graph_.passes[pass], outcome)};
}

render::StaticPassSample PassSamples::frameSample(std::size_t i, const PassOutcome& outcome) {
  const ScenePassDescription& pass = graph_.passes[i];
  if (inputs_[i].drawnAnew) return otherSample(i, outcome);
  Hash hash;
  hash.add(outcome.clears, outcome.draws, pass.sampleCount, pass.generateMipmaps, pass.targetWidth, pass.targetHeight);
  if (outcome.clears) hash.addBytes(&pass.clearColor, sizeof pass.clearColor);
  // What is hidden may move as it likes.
  if (outcome.draws) {
    hash.add(pass.node->mesh ? pass.node->mesh->Revision() : 0);
    addUniforms(hash, i);
    addPictures(hash, i);
  }
  return {hash.value, EffectOf(pass, outcome)};
}

void PassSamples::addUniforms(Hash& hash, std::size_t i) {
  const PreparedPass& prepared = graph_.prepared[i];
  const VideoPlaneDraw* const planes = prepared.drawsVideoPlanes ? prepared.videoPlane.get() : nullptr;
  const std::byte* const block = planes ? planes->uniforms : uniforms_ + prepared.uniformOffset;
  for (const Bytes& bytes : planes ? readUniforms(planes->reflection) : *inputs_[i].uniforms)
    hash.addBytes(block + bytes.offset, bytes.size);
}

void PassSamples::addPictures(Hash& hash, std::size_t i) const {
  const PreparedPass& prepared = graph_.prepared[i];
  hash.add(prepared.drawsVideoPlanes);
  for (const std::string& name : inputs_[i].pictures) hash.add(textures_.revisionOf(name));
  if (graph_.passes[i].lightCookieSlots != 0) hash.add(textures_.lightCookieRevision());
  // Which part of a sheet's picture shows is told by the uniforms.
  for (const auto& [slot, animation] : prepared.spriteAnimations) hash.add(slot, ShownPicture(animation));
}

}  // namespace zadaradud::metal
