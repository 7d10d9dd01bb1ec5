#include "Scene/MetalRender/Shortcuts/KeptPictures.h"

#include <algorithm>

#include "Scene/MetalRender/Draws/BlendState.h"
#include "Scene/RenderGraph/SceneOptimization.h"
#include "Scene/RenderGraph/StaticHash.h"

namespace zadaradud::metal {
namespace {

std::uint64_t BytesPerPixel(gpu::Format format) {
  switch (format) {
    case gpu::Format::R8:
      return 1;
    case gpu::Format::RG8:
    case gpu::Format::R16F:
      return 2;
    case gpu::Format::RGBA16F:
    case gpu::Format::RGBA16:
    case gpu::Format::RGBA16S:
      return 8;
    default:
      return 4;
  }
}

std::uint64_t BytesOf(const gpu::TextureDesc& shape) {
  const std::uint64_t bytes = BytesPerPixel(shape.format) * shape.width * shape.height;
  return shape.levels > 1 ? bytes + bytes / 3 : bytes;
}

bool ShapesSceneDepth(const ScenePassDescription& pass) { return pass.writesSceneDepth && pass.depthWrite; }

// A GPU may leave what a draw does not care for as it was, and most do: blending over that builds up as well.
bool GoesOnWithOldPicture(const ScenePassDescription& pass) {
  if (pass.kind != MetalPassKind::Draw || pass.loadAction == gpu::Load::Clear) return false;
  return pass.loadAction == gpu::Load::Load ||
         !BlendReplacesDestination(ToMetalBlendState(pass.blendMode, pass.alphaBlendRule));
}

}  // namespace

void KeptPictures::compile(Scene& scene, const render::CopyAliases& aliases, PassList& list) {
  release();
  samples_.prepare(scene);
  cache_.Compile(describe(scene, aliases, list));
  cache_.SetExecutionOrder(graph_.order);
  staticSamples_.resize(graph_.passes.size());
  staticSkips_.resize(graph_.passes.size());
  begun_.resize(cache_.targets().size());
  pin(list);
}

std::vector<render::StaticPassDesc> KeptPictures::describe(const Scene& scene, const render::CopyAliases& aliases,
                                                           const PassList& list) const {
  std::vector<render::StaticPassDesc> descs(graph_.passes.size());
  StringSet written;
  std::uint32_t depthInputs = 0;
  for (std::size_t step = 0; step < descs.size(); ++step) {
    const std::size_t i = graph_.passAt(step);
    if (list.elided[i]) continue;
    const ScenePassDescription& pass = graph_.passes[i];
    render::StaticPassDesc& desc = descs[i];
    const auto read = [&](const std::string& name) {
      if (!name.empty()) desc.reads.emplace_back(render::ResolveCopyAliasKey(aliases, name));
    };
    desc.target = pass.target;
    const bool first = pass.enabled && written.insert(pass.target).second;
    read(pass.source);
    if (pass.kind != MetalPassKind::Draw) continue;
    for (const std::string& name : pass.textures) read(name);
    if (first && GoesOnWithOldPicture(pass)) read(pass.target);  // it builds up from frame to frame
    desc.flags = samples_.unsampledInputs(scene, i);
    if (ShapesSceneDepth(pass)) depthInputs |= desc.flags;
  }
  for (std::size_t i = 0; i < descs.size(); ++i)
    if (graph_.passes[i].readsVolumetricsDepth) descs[i].flags |= depthInputs;
  return descs;
}

void KeptPictures::pin(PassList& list) {
  for (std::size_t i = 0; i < cache_.targets().size(); ++i) {
    TargetFacts* const facts = Find(list.targets, cache_.targets()[i].name);
    if (!facts || !cache_.targets()[i].cacheable) continue;
    facts->cacheable = true;
    const std::uint64_t bytes = BytesOf(facts->shape);
    if (!facts->alone || pinnedBytes_ + bytes > kMostPinnedBytes) continue;
    facts->pinned = true;
    pinnedBytes_ += bytes;
    cache_.SetTargetPinned(i, true, bytes);
  }
  render::AdjustSceneOptimizationPinnedBytes(static_cast<std::int64_t>(pinnedBytes_));
}

void KeptPictures::release() {
  render::AdjustSceneOptimizationPinnedBytes(-static_cast<std::int64_t>(std::exchange(pinnedBytes_, 0)));
  cache_.Reset();
}

void KeptPictures::planStaticSkips(Scene& scene, const std::byte* uniforms, std::span<PassOutcome> outcomes) {
  if (cache_.targets().empty()) return;
  std::uint64_t kept = 0;
  if (pinnedBytes_ != 0) {
    samples_.beginFrame(uniforms);
    takeSamples(scene, outcomes);
    cache_.Plan(staticSamples_, staticSkips_);
    for (std::size_t i = 0; i < outcomes.size(); ++i) kept += outcomes[i].kept = staticSkips_[i] != 0;
  }
  render::RecordSceneOptimizationFrame(outcomes.size() - kept, kept);
}

void KeptPictures::takeSamples(Scene& scene, std::span<const PassOutcome> outcomes) {
  std::fill(begun_.begin(), begun_.end(), false);
  std::uint64_t sceneDepth = 0;
  for (std::size_t step = 0; step < outcomes.size(); ++step) {
    const std::size_t i = graph_.passAt(step);
    const ScenePassDescription& pass = graph_.passes[i];
    const std::int64_t target = cache_.passTarget(i);
    const bool cacheable = target != render::StaticSubgraphCache::kNoTarget && cache_.targets()[target].cacheable;
    if (!cacheable && !ShapesSceneDepth(pass)) continue;

    render::StaticPassSample& sample = staticSamples_[i] = samples_.frameSample(scene, i, outcomes[i]);
    const auto add = [](std::uint64_t& hash, std::uint64_t more) { hash = render::StaticHashMix(hash, more); };
    if (ShapesSceneDepth(pass)) add(sceneDepth, sample.hash);
    if (pass.readsVolumetricsDepth) add(sample.hash, sceneDepth);

    // While the pass that should begin a target is hidden, the next one draws over the last frame's picture.
    if (!cacheable || begun_[target] || (!outcomes[i].renders() && pass.kind != MetalPassKind::Copy)) continue;
    begun_[target] = true;
    if (GoesOnWithOldPicture(pass) && !outcomes[i].overwrites) add(sample.hash, samples_.sampleFrame());
  }
}

}  // namespace zadaradud::metal
