#include "Scene/MetalRender/MetalVideoTextures.h"

#include <algorithm>
#include <utility>

#include "Media/Error.h"
#include "Runtime/Layers/VideoTextures.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/IImageParser.h"
#include "Scene/MetalRender/Videos/VideoTexture.h"
#include "Scene/Scene.h"
#include "Scene/StructuralRejection.h"
#include "Utils/Log.h"
#include "Utils/RendererCounters.h"
#include "Video/FramePacing.h"
#include "Video/VideoTextureSource.h"

namespace zadaradud::metal {
namespace {

using media::Fail;

struct VideoSourceEntry {
  std::shared_ptr<video::VideoTextureSource> source;
  VideoTexture shown;
  std::uint64_t importSerial = 0;
  bool advances = true;
  bool read = true;

  // What the counters know of the source already.
  video::VideoFrameSelectionTracker tracker;
  std::uint64_t decodedSeen = 0, seeksSeen = 0;
};

}  // namespace

struct MetalVideoTextures::State {
  video::VideoPlaybackState playbackFor(const Scene& scene, std::string_view name) const;
  bool followClock(const Scene& scene, const std::string& name, VideoSourceEntry& entry, std::string& error) const;
  VideoSourceEntry takeHeld(const Scene& scene, const std::string& name);
  bool open(Scene& scene, const std::string& name, VideoSourceEntry& entry, std::string& error) const;
  bool checkFirstFrame(const std::string& name, const video::VideoTextureFrame& picture, std::string& error);
  bool import(VideoTexture::Frame& frame, const std::string& name, VideoSourceEntry& entry, std::string& error);
  void reportSourceWork(VideoSourceEntry& entry, std::uint64_t serial) const;

  SourceFactory makeSource;
  gpu::Ref<gpu::Device> device;
  std::optional<VideoConversion> conversion;
  std::map<std::string, VideoSourceEntry, std::less<>> entries, held;
  Demands demands;
  RendererCounters* counters = nullptr;
  bool paused = false;
  float rate = 1;
  std::uint64_t conversions = 0, imports = 0, importsBeforeFrame = 0;
};

MetalVideoTextures::MetalVideoTextures() : MetalVideoTextures(video::CreateVideoTextureSource) {}
MetalVideoTextures::MetalVideoTextures(SourceFactory makeSource) : state_(new State{std::move(makeSource)}) {}
MetalVideoTextures::~MetalVideoTextures() = default;

void MetalVideoTextures::configure(const gpu::Ref<gpu::Device>& device) {
  if (device == state_->device) return;
  release();
  closeHeld();
  state_->device = device;
  state_->conversion.emplace(device);
}

video::VideoPlaybackState MetalVideoTextures::State::playbackFor(const Scene& scene, std::string_view name) const {
  const VideoPlaybackState clock = scene.runtime ? scene.runtime->videos->ResolveVideoPlaybackState(name, scene.runTime)
                                                 : VideoPlaybackState{.time = scene.runTime};
  return {paused || clock.paused, std::max(clock.rate, 0.0f) * std::max(rate, 0.0f), clock.time};
}

bool MetalVideoTextures::State::followClock(const Scene& scene, const std::string& name, VideoSourceEntry& entry,
                                            std::string& error) const {
  const video::VideoPlaybackState playback = playbackFor(scene, name);
  entry.advances = playback.rate > 0 && !playback.paused;
  return entry.source->syncPlayback(playback, &error) && entry.source->refreshFrame(&error);
}

VideoSourceEntry MetalVideoTextures::State::takeHeld(const Scene& scene, const std::string& name) {
  auto kept = held.extract(name);
  if (!kept) return {};
  std::string reason;
  if (followClock(scene, name, kept.mapped(), reason) && kept.mapped().source->currentFrame().hasPicture())
    return std::move(kept.mapped());
  ZLOG_INFO("video texture \"%s\" did not survive the rebuild, opening it again: %s", name.c_str(), reason.c_str());
  return {};
}

// Leaves the entry without a source where the name is that of a still picture.
bool MetalVideoTextures::State::open(Scene& scene, const std::string& name, VideoSourceEntry& entry,
                                     std::string& error) const {
  const std::string video = VideoTextureCalled(name);
  if (!scene.imageSource) return Fail(&error, "the scene cannot resolve " + video);
  std::shared_ptr<const Image> image = scene.imageSource->Parse(name);
  if (!image) return Fail(&error, "failed to parse " + video);
  if (!image->header.isClip) return true;

  std::string reason;
  entry.source = makeSource(std::move(image), &reason);
  if (!entry.source) return Fail(&error, "failed to open " + video + ": " + reason);
  if (!entry.source->prime(&reason)) return Fail(&error, "failed to prime " + video + ": " + reason);
  // Only here, and not for a source that is kept: this wraps the clock, which a playing source would follow by a seek.
  if (scene.runtime) scene.runtime->videos->SetVideoTextureDuration(name, entry.source->durationSeconds());
  return followClock(scene, name, entry, reason) ||
         Fail(&error, "failed to read the first frame of " + video + ": " + reason);
}

bool MetalVideoTextures::State::checkFirstFrame(const std::string& name, const video::VideoTextureFrame& picture,
                                                std::string& error) {
  if (!picture.hasPicture()) return Fail(&error, VideoTextureCalled(name) + " produced no first frame");
  const auto kind = PixelKindOf(picture.pixelFormat);
  if (!kind) {
    return Fail(&error, VideoTextureCalled(name) + " decodes to the unsupported pixel format " +
                            DescribePixelFormat(picture.pixelFormat));
  }
  const bool shownAsItIs = kind == PixelKind::Bgra && !picture.needsDisplayTransform();
  return VideoTexture::Fits(*device, picture, name, error) && (shownAsItIs || conversion->ensurePipeline(*kind, error));
}

bool MetalVideoTextures::prepare(Scene& scene, std::span<const std::string> names, std::string& error) {
  State& state = *state_;
  if (!names.empty() && !state.device) return Fail(&error, "no Metal device for the scene's video textures");
  for (const std::string& name : names) {
    if (name.empty() || owns(name)) continue;
    if (std::string refusal = MetalVideoTextureRejection(scene, name); !refusal.empty())
      return Fail(&error, std::move(refusal));
    VideoSourceEntry entry = state.takeHeld(scene, name);
    if (!entry.source && !state.open(scene, name, entry, error)) return false;
    if (!entry.source) continue;
    if (!state.checkFirstFrame(name, entry.source->currentFrame(), error)) return false;
    state.entries.emplace(name, std::move(entry));
  }
  if (state.counters) {
    const bool single = state.entries.size() == 1;
    state.counters->Set(RendererCounters::videoSources, state.entries.size());
    state.counters->Set(RendererCounters::videoSingleSourceStat,
                        single ? state.entries.begin()->second.source->sourceStats().sourceId : 0);
  }
  return true;
}

void MetalVideoTextures::hold() {
  for (auto& [name, entry] : state_->entries) {
    entry.shown = {};
    entry.importSerial = 0;
    state_->held.insert_or_assign(name, std::move(entry));
  }
  release();
}

void MetalVideoTextures::closeHeld() { state_->held.clear(); }

void MetalVideoTextures::release() {
  state_->entries.clear();
  state_->demands.clear();
}

void MetalVideoTextures::setPaused(bool paused) { state_->paused = paused; }
void MetalVideoTextures::setRate(float rate) { state_->rate = rate; }
void MetalVideoTextures::setCounters(RendererCounters* counters) { state_->counters = counters; }
void MetalVideoTextures::setDemand(Demands demands) { state_->demands = std::move(demands); }
void MetalVideoTextures::setRead(std::string_view name, bool read) {
  if (VideoSourceEntry* const entry = Find(state_->entries, name)) entry->read = read;
}

bool MetalVideoTextures::beginFrame(Scene& scene, gpu::CommandBuffer& commands, std::string& error) {
  State& state = *state_;
  state.importsBeforeFrame = state.imports;
  if (empty()) return true;
  VideoTexture::Frame frame{*state.device, *state.conversion, commands};
  const bool imported = std::ranges::all_of(state.entries, [&](auto& named) {
    auto& [name, entry] = named;
    entry.advances = false;
    if (!entry.read) return true;
    return state.followClock(scene, name, entry, error) && state.import(frame, name, entry, error);
  });
  if (frame.encoder) frame.encoder->end();
  state.conversions += frame.conversions;
  if (state.counters) {
    state.counters->Set(RendererCounters::videoComputeConversions, state.conversions);
    state.counters->Set(RendererCounters::videoTextureUpdates, state.imports);
  }
  return imported;
}

bool MetalVideoTextures::State::import(VideoTexture::Frame& frame, const std::string& name, VideoSourceEntry& entry,
                                       std::string& error) {
  const video::VideoTextureFrame picture = entry.source->currentFrame();
  if (!picture.hasPicture())
    return entry.importSerial != 0 || Fail(&error, VideoTextureCalled(name) + " has no frame to display");
  reportSourceWork(entry, picture.serial);
  const VideoConsumerDemand* const stated = Find(demands, name);
  const VideoConsumerDemand demand = stated ? *stated : VideoConsumerDemand();
  if (entry.shown.shows(picture, demand)) return true;
  if (!entry.shown.import(frame, picture, demand, name, error)) return false;
  entry.importSerial = ++imports;
  return true;
}

void MetalVideoTextures::State::reportSourceWork(VideoSourceEntry& entry, std::uint64_t serial) const {
  if (!counters) return;
  const video::VideoSourceStats stats = entry.source->sourceStats();
  counters->Add(RendererCounters::videoFramesQueued,
                stats.framesQueued - std::exchange(entry.decodedSeen, stats.framesQueued));
  counters->Add(RendererCounters::videoSourceRestarts, stats.seeks - std::exchange(entry.seeksSeen, stats.seeks));
  const video::FrameSelection selection = entry.tracker.Observe(serial);
  counters->Add(RendererCounters::videoFramesAdvanced, selection.isNew);
  counters->Add(RendererCounters::videoFramesRepeated, selection.repeated);
  counters->Add(RendererCounters::videoFramesSkipped, selection.skipped);
  if (selection.isNew) counters->Set(RendererCounters::videoLastFrameNumber, serial);
}

bool MetalVideoTextures::frameChanged() const { return state_->imports != state_->importsBeforeFrame; }

void MetalVideoTextures::undoFrame() {
  for (auto& [name, entry] : state_->entries) {
    if (entry.importSerial > state_->importsBeforeFrame) entry.shown.invalidate();
  }
}

bool MetalVideoTextures::owns(std::string_view name) const { return state_->entries.contains(name); }
bool MetalVideoTextures::empty() const { return state_->entries.empty(); }

bool MetalVideoTextures::advancesOnItsOwn() const {
  return std::ranges::any_of(state_->entries, [](const auto& named) { return named.second.advances; });
}

gpu::Ref<gpu::Texture> MetalVideoTextures::texture(std::string_view name) const {
  const VideoSourceEntry* const entry = Find(state_->entries, name);
  return entry ? entry->shown.texture() : nullptr;
}

const VideoTexturePlanes* MetalVideoTextures::planes(std::string_view name) const {
  const VideoSourceEntry* const entry = Find(state_->entries, name);
  return entry ? entry->shown.planes() : nullptr;
}

std::optional<std::array<std::uint32_t, 2>> MetalVideoTextures::frameSize(std::string_view name) const {
  const VideoSourceEntry* const entry = Find(state_->entries, name);
  return entry && entry->importSerial != 0 ? std::optional(entry->shown.size()) : std::nullopt;
}

std::uint64_t MetalVideoTextures::importSerial(std::string_view name) const {
  const VideoSourceEntry* const entry = Find(state_->entries, name);
  return entry ? entry->importSerial : 0;
}

VideoImportPath MetalVideoTextures::path(std::string_view name) const {
  const VideoSourceEntry* const entry = Find(state_->entries, name);
  return entry ? entry->shown.path() : VideoImportPath::None;
}

VideoImportPath MetalVideoTextures::path() const {
  VideoImportPath common = VideoImportPath::None;
  for (const auto& [name, entry] : state_->entries) {
    const VideoImportPath own = entry.shown.path();
    if (own != VideoImportPath::None)
      common = common == VideoImportPath::None || common == own ? own : VideoImportPath::Mixed;
  }
  return common;
}

}  // namespace zadaradud::metal
