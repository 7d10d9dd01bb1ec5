#include "Scene/MetalRender/Shortcuts/PassSamples.h"

#include <algorithm>

#include "Scene/MetalRender/Passes/GraphDemand.h"
#include "Scene/MetalRender/Videos/VideoPlaneDraw.h"
#include "Scene/RenderGraph/StaticHash.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud::metal {
namespace {

template <class Visit>
void ForEachReadUniform(const MetalShaderReflection& reflection, Visit visit) {
  if (reflection.uniformBlocks.empty()) return;
  const MetalUniformBlock& block = reflection.uniformBlocks.front();
  for (const auto& [name, member] : block.members) {
    if (reflection.readsMember(name) && std::uint64_t{member.offset} + member.size <= block.size) visit(member);
  }
}

}  // namespace

class PassSamples::Hash {
 public:
  template <class... Numbers>
  void add(Numbers... numbers) {
    ((value = render::StaticHashMix(value, static_cast<std::uint64_t>(numbers))), ...);
  }
  void addBytes(const void* bytes, std::size_t size) { value = render::StaticHashBytes(value, bytes, size); }
  // Of vectors and matrices, which have no gaps.
  template <class Numbers>
  void addAll(const Numbers& numbers) {
    addBytes(&numbers, sizeof numbers);
  }

  std::uint64_t value = 0xcbf29ce484222325;
};

void PassSamples::prepare(Scene& scene) {
  IShaderValueUpdater* const updater = scene.shaderValueUpdater.get();
  inputs_.assign(graph_.passes.size(), {});
  readUniforms_.clear();
  for (std::size_t i = 0; i < graph_.passes.size(); ++i) {
    const ScenePassDescription& pass = graph_.passes[i];
    if (pass.kind != MetalPassKind::Draw) continue;
    const MetalShaderReflection& reflection = *graph_.prepared[i].reflection;
    DrawInputs& inputs = inputs_[i];
    const auto [entry, isNew] = readUniforms_.try_emplace(&reflection);
    ReadUniforms& read = entry->second;
    if (isNew) {
      ForEachReadUniform(reflection, [&](auto& member) { read.members.push_back(member); });
      read.builtIn = UniformInfoOf([&](std::string_view name) { return reflection.readsMember(name); });
    }
    inputs.uniforms = read.members;
    if (!updater) continue;
    inputs.followsSound =
        switches_.audioReuse && (DrawDemandReasons(scene, pass, graph_.prepared[i]) & shader_input::kAudioSpectrum);
    if (switches_.layerLocalSignatures && !pass.reflectionCamera) {
      inputs.transforms = updater->TransformInputs(pass.node, pass.materialIndex, pass.camera, read.builtIn);
    }
  }
}

std::uint32_t PassSamples::unsampledInputs(const Scene& scene, std::size_t i) const {
  const ScenePassDescription& pass = graph_.passes[i];
  std::uint32_t inputs = DrawDemandReasons(scene, pass, graph_.prepared[i]) & ~shader_input::kSpriteSheet;
  if (inputs_[i].followsSound) inputs &= ~shader_input::kAudioSpectrum;
  const auto isVideo = [&](const std::string& name) { return videos_.owns(name); };
  if (!switches_.videoReuse && std::ranges::any_of(pass.textures, isVideo)) inputs |= shader_input::kVideo;
  return inputs;
}

void PassSamples::beginFrame(const std::byte* uniforms) {
  uniforms_ = uniforms;
  ++sampleFrame_;
  cameraHashes_.clear();
}

render::StaticPassSample PassSamples::frameSample(Scene& scene, std::size_t i, const PassOutcome& outcome) {
  const ScenePassDescription& pass = graph_.passes[i];
  Hash hash;
  hash.add(pass.enabled, graph_.stepOf(i), pass.loadAction, pass.sampleCount, pass.generateMipmaps, pass.targetWidth,
           pass.targetHeight);
  if (outcome.clears) hash.addAll(pass.clearColor);
  // What is hidden may move as it likes.
  if (outcome.draws) {
    addPlace(hash, scene, i);
    addValues(hash, scene, i);
    addPictures(hash, i);
  }
  return {hash.value, outcome.draws};
}

void PassSamples::addPlace(Hash& hash, const Scene& scene, std::size_t i) {
  const ScenePassDescription& pass = graph_.passes[i];
  const DrawTransformInputs transforms =
      graph_.prepared[i].drawsVideoPlanes ? DrawTransformInputs{} : inputs_[i].transforms;
  if (transforms.nodeTransform) {
    hash.addAll(pass.node->WorldTrans());
    hash.addAll(pass.node->RenderTrans());
  }
  if (const SceneNode* const layer = transforms.layerNode; layer && layer != pass.node) {
    hash.addAll(layer->WorldTrans());
    hash.addAll(layer->drawOffset);
  }
  addCamera(hash, scene.FindCamera(pass.camera.empty() ? pass.node->camera : pass.camera));
  if (transforms.layerTransform) addCamera(hash, scene.mainCamera);
}

void PassSamples::addCamera(Hash& hash, const SceneCamera* camera) {
  if (!camera) return;
  auto known = std::ranges::find(cameraHashes_, camera, &std::pair<const SceneCamera*, std::uint64_t>::first);
  if (known == cameraHashes_.end()) {
    Hash view;
    view.addAll(camera->GetViewProjectionMatrix());
    known = cameraHashes_.insert(known, {camera, view.value});
  }
  hash.add(known->second);
}

void PassSamples::addValues(Hash& hash, Scene& scene, std::size_t i) const {
  const ScenePassDescription& pass = graph_.passes[i];
  hash.add(pass.node->mesh ? pass.node->mesh->Revision() : 0);
  if (const PreparedPass& prepared = graph_.prepared[i]; prepared.drawsVideoPlanes) {
    const VideoPlaneDraw& draw = *prepared.videoPlane;
    ForEachReadUniform(draw.reflection,
                       [&](auto& member) { hash.addBytes(draw.uniforms + member.offset, member.size); });
  } else {
    const std::byte* const block = uniforms_ + prepared.uniformOffset;
    for (const MetalUniformMember& member : inputs_[i].uniforms) hash.addBytes(block + member.offset, member.size);
  }

  IShaderValueUpdater* const updater = scene.shaderValueUpdater.get();
  if (!updater) return;
  hash.add(updater->LightStateHash(pass.node, pass.materialIndex));
  if (!inputs_[i].followsSound) return;
  const auto [sound, known] = updater->AudioStateHash(pass.node, pass.materialIndex);
  hash.add(known, known ? sound : sampleFrame_);
}

// Images that are published while the scene runs are not here: no draw of one is ever kept.
void PassSamples::addPictures(Hash& hash, std::size_t i) const {
  const ScenePassDescription& pass = graph_.passes[i];
  const PreparedPass& prepared = graph_.prepared[i];
  if (pass.lightCookieSlots != 0) {
    const BoundTexture& cookie = textures_.lightCookie();
    hash.add(cookie.texture ? cookie.texture->id() : 0, cookie.sampler ? cookie.sampler->id() : 0);
  }
  if (!videos_.empty()) {
    for (const std::string& name : pass.textures)
      if (videos_.owns(name)) hash.add(videos_.importSerial(name), prepared.drawsVideoPlanes);
  }
  // Which part of a sheet's picture shows is told by the uniforms.
  for (const auto& [slot, animation] : prepared.spriteAnimations) hash.add(slot, ShownPicture(animation));
}

}  // namespace zadaradud::metal
