#include "Scene/MetalRender/Targets/SceneTargets.h"

#include <algorithm>

#include "Scene/MetalRender/Passes/WholeTextures.h"
#include "Scene/RenderGraph/DrawPass.h"
#include "Scene/Scene.h"
#include "Scene/ShownTarget.h"
#include "Scene/TargetNames.h"
#include "Utils/RefusalDetail.h"

namespace zadaradud::metal {
namespace {

const SceneTargets::Texture kNone;

const SceneTargets::Texture& FindTexture(const StringMap<SceneTargets::Texture>& textures, std::string_view name) {
  const auto* texture = Find(textures, name);
  return texture ? *texture : kNone;
}

// All that passes draw into, copy or sample, and the scene's picture.
StringSet ReferencedRenderTargets(const Scene& scene, std::span<const ScenePassDescription> passes) {
  StringSet names{std::string(scene.ResolveRenderTargetName(kOutputTarget))};
  for (const ScenePassDescription& pass : passes) {
    names.insert(pass.target);
    names.insert(pass.source);
    names.insert(pass.textures.begin(), pass.textures.end());
  }
  names.erase(std::string());
  return names;
}

std::uint32_t Levels(const SceneRenderTarget& target) { return std::max(target.mipLevels, 1u); }

gpu::TextureDesc Describe(const SceneRenderTarget& target) {
  return {.format = TargetPixelFormat(target.format),
          .width = static_cast<std::uint32_t>(target.width),
          .height = static_cast<std::uint32_t>(target.height),
          .levels = Levels(target),
          .usage = gpu::Read | gpu::Target,
          .storage = gpu::Storage::Private};
}

bool HasSize(const SceneRenderTarget& target) { return target.width > 0 && target.height > 0; }

std::array<double, 4> FirstColour(const SceneRenderTarget* target) {
  const Vector4f colour = target ? target->clearColor : Vector4f();
  return {colour[0], colour[1], colour[2], colour[3]};
}

}  // namespace

std::uint32_t SelectSceneSampleCount(std::uint32_t requested, std::uint32_t supported) {
  for (const std::uint32_t count : {8u, 4u, 2u}) {
    if (requested >= count && (supported & count)) return count;
  }
  return 1;
}

std::uint32_t SupportedSampleCounts(const gpu::Device& device) {
  std::uint32_t supported = 1;
  for (const std::uint32_t count : {2u, 4u, 8u}) {
    if (device.supportsSamples(count)) supported |= count;
  }
  return supported;
}

gpu::Format TargetPixelFormat(TextureFormat format) {
  switch (format) {
    case TextureFormat::Rgba8:
      return gpu::Format::BGRA8;  // as windows take it, so that the scene's picture can be copied there
    case TextureFormat::Rg8:
      return gpu::Format::RG8;
    case TextureFormat::R8:
      return gpu::Format::R8;
    case TextureFormat::Rgba16f:
      return gpu::Format::RGBA16F;
    case TextureFormat::Rg16f:
      return gpu::Format::RG16F;
    case TextureFormat::R16f:
      return gpu::Format::R16F;
    case TextureFormat::Rgba1010102:
      return gpu::Format::RGB10A2;
    case TextureFormat::Rgba16:
      return gpu::Format::RGBA16;
    case TextureFormat::Rgba16Signed:
      return gpu::Format::RGBA16S;
    case TextureFormat::Depth32f:
      return gpu::Format::D32F;
    default:
      return gpu::Format::Invalid;
  }
}

void SceneTargets::selectSampleCounts(Scene& scene, std::span<ScenePassDescription> passes) {
  sampleCounts_.clear();
  sampleCountSwitches_.clear();
  scene.msaa = 0;
  const std::string_view output = scene.ResolveRenderTargetName(kOutputTarget);

  // Once layers are sorted while the scene runs, a layer may come to draw over a copy, which has one sample.
  if (scene.transparentSorting) {
    for (const ScenePassDescription& pass : passes) {
      const bool singleSampled =
          pass.kind == MetalPassKind::Copy || (pass.kind == MetalPassKind::Clear && pass.target != output);
      if (pass.owner && singleSampled) sampleCountSwitches_.insert(pass.target);
    }
  }

  const std::uint32_t supported = SupportedSampleCounts(*gpu_.device);
  const auto requested = [&](const std::string& name) {
    const SceneRenderTarget* target = scene.FindRenderTarget(name);
    return target ? rg::NormalizeSampleCount(target->sampleCount) : 1;
  };
  for (ScenePassDescription& pass : passes) {
    const bool draws = pass.kind == MetalPassKind::Draw || pass.kind == MetalPassKind::Clear;
    if (!draws || pass.depthOnly) continue;
    if (pass.kind == MetalPassKind::Clear) pass.sampleCount = requested(pass.target);
    if (pass.owner && !pass.singleSampleOnly && sampleCountSwitches_.contains(pass.target)) {
      const std::uint32_t count = SelectSceneSampleCount(requested(pass.target), supported);
      if (count > 1) sampleCounts_[pass.target] = count;
    }
    if (pass.sampleCount < 2) continue;
    const std::uint32_t* chosen = Find(sampleCounts_, pass.target);
    pass.sampleCount = chosen ? *chosen : SelectSceneSampleCount(pass.sampleCount, supported);
    if (pass.sampleCount > 1) sampleCounts_[pass.target] = pass.sampleCount;
  }
  if (const std::uint32_t* count = Find(sampleCounts_, output)) scene.msaa = *count;
}

SceneTargets::Texture SceneTargets::make(std::string_view name, const SceneRenderTarget& target) const {
  const gpu::TextureDesc desc = Describe(target);
  Texture texture = desc.format == gpu::Format::Invalid ? nullptr : gpu_.device->makeTexture(desc);
  if (texture) texture->setLabel(name);
  return texture;
}

// The texture that the target had before the graph was built anew, if it still fits.
SceneTargets::Texture SceneTargets::takeHeld(std::string_view name, const SceneRenderTarget& target) {
  const auto held = held_.find(name);
  if (held == held_.end()) return nullptr;
  const Texture texture = std::move(held->second);
  held_.erase(held);
  return texture->desc() == Describe(target) ? texture : nullptr;
}

SceneTargets::Texture SceneTargets::takeHeldFor(std::string_view name, const SceneRenderTarget& target) {
  if (!target.persistent && !name.starts_with(kLayerCompositePrefix)) return nullptr;
  Texture texture = takeHeld(name, target);
  if (!texture && target.persistent && name.starts_with(kLinkPrefix))
    texture = takeHeld(LayerCompositeTargetKey(LayerOfLink(name)), target);
  return texture;
}

bool SceneTargets::allocate(const Scene& scene, std::span<const ScenePassDescription> passes,
                            const render::CopyAliases& aliases, std::string& error) {
  release();
  const StringSet referenced = ReferencedRenderTargets(scene, passes);

  // Those that must keep their content choose first: a layer's link may take over the composite of that layer.
  for (const bool persistent : {true, false}) {
    for (const auto& [name, target] : scene.renderTargets) {
      if (target.persistent != persistent || !referenced.contains(name) || !HasSize(target)) continue;
      if (aliases.contains(name)) continue;
      Texture texture = takeHeldFor(name, target);
      if (texture) {
        kept_.insert(texture.get());
      } else if (!(texture = takeHeld(name, target)) && !(texture = make(name, target))) {
        LogRefusalDetail(name + ", of " + std::to_string(target.width) + " x " + std::to_string(target.height) +
                         " pixels");
        error = "a render target could not be allocated";
        return false;
      }
      targets_[name] = std::move(texture);
      owned_.insert(name);
    }
  }
  bindAliases(aliases);

  if (!allocateMultisampled(error)) return false;
  if (!texture(scene.ResolveRenderTargetName(kOutputTarget))) {
    error = "the scene has no output image";
    return false;
  }
  return true;
}

void SceneTargets::bindAliases(const render::CopyAliases& aliases) {
  for (const auto& [alias, source] : aliases) {
    if (const Texture& texture = this->texture(render::ResolveCopyAliasKey(aliases, source))) lend(alias, texture);
  }
}

void SceneTargets::lend(const std::string& name, const Texture& texture) {
  targets_[name] = texture;
  owned_.erase(name);
}

bool SceneTargets::reallocate(const Scene& scene, const render::CopyAliases& aliases, std::string& error) {
  for (auto& [name, texture] : targets_) {
    const SceneRenderTarget* const target = Find(scene.renderTargets, name);
    if (!target || owned_.contains(name) || aliases.contains(name)) continue;
    Texture made = gpu_.device->makeTexture(texture->desc());
    if (!made) {
      error = "a render target could not be reallocated";
      return false;
    }
    made->setLabel(name);
    texture = std::move(made);
    owned_.insert(name);
    pendingClears.push_back({texture, FirstColour(target)});
  }
  bindAliases(aliases);
  return true;
}

bool SceneTargets::allocateMultisampled(std::string& error) {
  for (const auto& [name, count] : sampleCounts_) {
    const Texture& single = texture(name);
    if (!single) continue;
    gpu::TextureDesc desc = single->desc();
    desc.type = gpu::TexType::D2MS;
    desc.levels = 1;
    desc.samples = count;

    Texture texture = FindTexture(heldMultisampled_, name);
    if (texture && texture->desc() == desc) {
      kept_.insert(texture.get());
    } else if (!(texture = gpu_.device->makeTexture(desc))) {
      error = "a multisampled scene target could not be allocated";
      return false;
    } else {
      texture->setLabel(name + "/msaa");
    }
    multisampled_[name] = std::move(texture);
  }
  return true;
}

bool SceneTargets::allocateDepth(std::span<const ScenePassDescription> passes, std::string& error) {
  depth_.clear();
  multisampledDepth_.clear();

  const auto allocateFor = [&](const std::string& name, std::uint32_t samples) {
    StringMap<Texture>& depths = samples < 2 ? depth_ : multisampledDepth_;
    if (depths.contains(name)) return true;
    const Texture& colour = texture(name);
    if (!colour) {
      error = "a depth-tested pass targets an image that does not exist";
      return false;
    }
    // Volumetric lights read the depth of the scene, so it goes where they look for it.
    Texture depth = samples < 2 && name == kOutputTarget ? texture(kVolumetricsDepthTarget) : nullptr;
    if (!depth) {
      depth = gpu_.device->makeTexture({.type = samples < 2 ? gpu::TexType::D2 : gpu::TexType::D2MS,
                                        .format = gpu::Format::D32F,
                                        .width = colour->desc().width,
                                        .height = colour->desc().height,
                                        .samples = std::max(samples, 1u),
                                        .usage = gpu::Target,
                                        .storage = gpu::Storage::Private});
      if (!depth) {
        error = "a depth attachment could not be allocated";
        return false;
      }
      depth->setLabel(name + "/depth-" + std::to_string(std::max(samples, 1u)));
    }
    depths[name] = std::move(depth);
    return true;
  };

  for (const ScenePassDescription& pass : passes) {
    const bool usesDepth = pass.depthTest || pass.writesSceneDepth || pass.keepsSharedDepth;
    if (pass.depthOnly || !usesDepth) continue;
    const bool switches = pass.owner && !pass.singleSampleOnly && sampleCountMaySwitch(pass.target);
    if (!allocateFor(pass.target, switches ? 1 : pass.sampleCount)) return false;
    if (switches && !allocateFor(pass.target, sampleCount(pass.target))) return false;
  }
  return true;
}

std::vector<SceneTargets::Clear> SceneTargets::firstContents(const Scene& scene) const {
  std::vector<Clear> clears;
  std::unordered_set<const gpu::Texture*> seen = kept_;
  for (const auto* textures : {&targets_, &multisampled_}) {
    for (const auto& [name, texture] : *textures) {
      if (owned_.contains(name) && seen.insert(texture.get()).second)
        clears.push_back({texture, FirstColour(Find(scene.renderTargets, name))});
    }
  }
  return clears;
}

bool SceneTargets::clearNew(const Scene& scene, std::string& error) {
  const std::vector<Clear> clears = firstContents(scene);
  if (clears.empty()) return true;
  const bool wasReady = std::exchange(ready_, false);  // until they are cleared, they hold nothing worth keeping
  const auto commands = gpu_.queue->commandBuffer();
  if (!commands) {
    error = "a Metal command buffer could not be created";
    return false;
  }
  for (const Clear& clear : clears) {
    if (!EncodeClear(*commands, clear.texture, clear.colour)) {
      error = "a render target could not be cleared";
      return false;
    }
  }
  commands->commit();
  ready_ = wasReady;
  return true;
}

void SceneTargets::clearNewInNextFrame(const Scene& scene) { pendingClears = firstContents(scene); }

void SceneTargets::bindPasses(const Scene& scene, const CompiledGraph& graph) {
  passes_.assign(graph.passes.size(), {});
  for (std::size_t i = 0; i < passes_.size(); ++i) {
    const ScenePassDescription& pass = graph.passes[i];
    BoundPass& attachments = passes_[i];
    attachments.target = &texture(pass.target);
    attachments.readsItself = std::ranges::find(pass.textures, pass.target) != pass.textures.end();
    const bool reflectionClear =
        pass.kind == MetalPassKind::Clear && pass.reflectionCamera && pass.target == kReflectionTarget;
    const bool tests = i < graph.prepared.size() && graph.prepared[i].depthTest;
    const bool usesDepth = tests || pass.keepsSharedDepth || pass.writesSceneDepth || reflectionClear;
    if (usesDepth && !pass.depthOnly) attachments.depth = depth(pass.target, pass.sampleCount);
  }
  outputName_ = ShownTargetOf(scene);
  stores_.plan(graph, *this);
  ready_ = true;
}

const SceneTargets::Texture& SceneTargets::texture(std::string_view name) const { return FindTexture(targets_, name); }

const SceneTargets::Texture& SceneTargets::multisampled(std::string_view name) const {
  return FindTexture(multisampled_, name);
}

const SceneTargets::Texture& SceneTargets::depth(std::string_view name, std::uint32_t samples) const {
  return FindTexture(samples < 2 ? depth_ : multisampledDepth_, name);
}

std::uint32_t SceneTargets::sampleCount(std::string_view name) const {
  const std::uint32_t* count = Find(sampleCounts_, name);
  return count ? *count : 1;
}

bool SceneTargets::sampleCountMaySwitch(std::string_view name) const {
  return sampleCountSwitches_.contains(name) && sampleCounts_.contains(name);
}

std::size_t SceneTargets::textureCount() const {
  std::unordered_set<const gpu::Texture*> textures;
  for (const auto& [name, texture] : targets_) textures.insert(texture.get());
  return textures.size();
}

bool SceneTargets::owns(const gpu::Texture* texture) const {
  return std::ranges::any_of(targets_, [&](const auto& entry) { return entry.second.get() == texture; });
}

void SceneTargets::holdForRebuild() {
  releaseHeld();
  if (!ready_) return;

  // What waits for its first clear has no content to keep.
  std::unordered_set<const gpu::Texture*> unfit;
  for (const Clear& clear : pendingClears) unfit.insert(clear.texture.get());
  std::unordered_map<const gpu::Texture*, std::size_t> names;
  for (const std::string& name : owned_) ++names[texture(name).get()];

  for (const std::string& name : owned_) {
    const Texture& texture = this->texture(name);
    if (names[texture.get()] == 1 && !unfit.contains(texture.get())) held_[name] = texture;
  }
  for (const auto& [name, texture] : multisampled_) {
    if (!unfit.contains(texture.get())) heldMultisampled_[name] = texture;
  }
}

void SceneTargets::releaseHeld() {
  held_.clear();
  heldMultisampled_.clear();
}

void SceneTargets::release() {
  ready_ = false;
  targets_.clear();
  owned_.clear();
  multisampled_.clear();
  depth_.clear();
  multisampledDepth_.clear();
  kept_.clear();
  passes_.clear();
  pendingClears.clear();
  stores_ = {};
  outputName_.clear();
}

}  // namespace zadaradud::metal
