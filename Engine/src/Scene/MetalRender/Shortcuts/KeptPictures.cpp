#include "Scene/MetalRender/Shortcuts/KeptPictures.h"

#include <utility>

#include "Scene/MetalRender/Passes/GraphDemand.h"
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

// One picture of colours that is not shown. What else belongs to a target may be needed longer than these.
bool IsScratch(const PassList& list, const ScenePassDescription& pass) {
  const TargetFacts* const facts = list.facts(pass.target);
  return facts && pass.target != list.output && facts->plain() && !facts->multisampled && !facts->hasDepth;
}

}  // namespace

void KeptPictures::compile(const Scene& scene, const render::CopyAliases& aliases, PassList& list, bool keeps) {
  release();
  keeps_ = keeps;
  inputs_.assign(graph_.passes.size(), 0);
  for (std::size_t i = 0; i < inputs_.size(); ++i)
    if (graph_.passes[i].kind == MetalPassKind::Draw)
      inputs_[i] = DrawDemandReasons(scene, graph_.passes[i], graph_.prepared[i]);
  samples_.prepare(inputs_);
  cache_.Compile(describe(aliases, list), list.output);
  followOrder();
  staticSamples_.assign(graph_.passes.size(), {});
  staticSkips_.assign(graph_.passes.size(), render::StaticSubgraphCache::kRuns);
  if (keeps_) pin(list);
}

std::vector<render::StaticPassDesc> KeptPictures::describe(const render::CopyAliases& aliases,
                                                           const PassList& list) const {
  std::vector<render::StaticPassDesc> descs(graph_.passes.size());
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
    // Layers that change places may look at any picture first.
    desc.allNeeded = !switches_.hiddenLayerWork || graph_.layersMove || !IsScratch(list, pass);
    desc.begins = pass.enabled && !GoesOnWithOldPicture(pass);
    if (!PassClears(graph_, i)) desc.layer = pass.layerNode;
    read(pass.source);
    if (pass.kind != MetalPassKind::Draw) continue;
    for (const std::string& name : pass.textures) read(name);
    // Sheets, sounds and clips mostly stay as they are from one frame to the next.
    desc.flags = inputs_[i] & ~(shader_input::kSpriteSheet | shader_input::kAudioSpectrum);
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
    if (cache_.targets()[i].passesOn || !facts->alone || pinnedBytes_ + bytes > kMostPinnedBytes) continue;
    facts->pinned = true;
    pinnedBytes_ += bytes;
    cache_.SetTargetPinned(i, true, bytes);
  }
  render::AdjustSceneOptimizationPinnedBytes(static_cast<std::int64_t>(pinnedBytes_));
}

void KeptPictures::release() {
  render::AdjustSceneOptimizationPinnedBytes(-static_cast<std::int64_t>(std::exchange(pinnedBytes_, 0)));
  cache_.Reset();
  demandReasons_ = shader_input::kUnknown;
  mover_ = movedFrames_ = 0;
}

bool KeptPictures::planStaticSkips(const std::byte* uniforms, std::span<PassOutcome> outcomes, FrameWork& work) {
  if (staticSkips_.size() != outcomes.size()) return true;  // never compiled
  samples_.beginFrame(uniforms);
  takeSamples(outcomes);
  const bool differs = cache_.Plan(staticSamples_, staticSkips_);
  demandReasons_ = differs ? shader_input::kPreviousFrame : 0;
  for (std::size_t i = 0; i < outcomes.size(); ++i) {
    const bool unseen = staticSkips_[i] == render::StaticSubgraphCache::kUnseen;
    const bool kept = keeps_ && staticSkips_[i] == render::StaticSubgraphCache::kKept;
    if (outcomes[i].draws && !unseen) demandReasons_ |= inputs_[i];
    outcomes[i].kept = unseen || kept;
    work.unseenPasses += unseen;
    work.keptPasses += kept;
  }
  if (keeps_) render::RecordSceneOptimizationFrame(outcomes.size() - work.keptPasses, work.keptPasses);
  return differs || !keeps_;
}

void KeptPictures::takeSamples(std::span<const PassOutcome> outcomes) {
  if (outcomes.empty()) return;
  // While something moves on and on, only what may have a texture of its own is worth a look. The first frame after
  // that counts as another one.
  constexpr std::uint32_t kMovesOn = 4;
  const render::StaticPassSample before = std::exchange(moverSample_, samples_.frameSample(mover_, outcomes[mover_]));
  const auto seen = [&](std::size_t pass) { return staticSkips_[pass] != render::StaticSubgraphCache::kUnseen; };
  movedFrames_ = moverSample_ != before && seen(mover_) ? movedFrames_ + 1 : 0;
  const bool moves = movedFrames_ >= kMovesOn;
  bool moverFound = movedFrames_ != 0;
  std::uint64_t sceneDepth = 0;
  for (std::size_t step = 0; step < outcomes.size(); ++step) {
    const std::size_t i = graph_.passAt(step);
    const ScenePassDescription& pass = graph_.passes[i];
    const std::int64_t target = cache_.passTarget(i);
    const bool cacheable = target != render::StaticSubgraphCache::kNoTarget && cache_.targets()[target].cacheable;
    const bool worthALook = !moves || cacheable || ShapesSceneDepth(pass);

    const render::StaticPassSample own =
        worthALook ? samples_.frameSample(i, outcomes[i]) : samples_.otherSample(i, outcomes[i]);
    render::StaticPassSample sample = own;
    if (ShapesSceneDepth(pass)) sceneDepth = render::StaticHashMix(sceneDepth, own.hash);
    if (pass.readsVolumetricsDepth) sample.hash = render::StaticHashMix(own.hash, sceneDepth);
    if (!moverFound && sample != staticSamples_[i] && seen(i)) {
      moverFound = true;
      mover_ = i;
      moverSample_ = own;
    }
    staticSamples_[i] = sample;
  }
}

}  // namespace zadaradud::metal
