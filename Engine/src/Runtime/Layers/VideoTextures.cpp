#include "Runtime/Layers/VideoTextures.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Runtime/Events/HostInput.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"

namespace zadaradud {
namespace {

// An ended clock stands this far before the end, where the last picture shows.
constexpr double kBeforeTheEnd = 0.001;

template <class Number>
Number PositiveOr0(Number value) {
  return std::isfinite(value) && value > 0 ? value : 0;
}

bool Lists(const std::vector<std::string>& names, const std::string& name) {
  return std::ranges::find(names, name) != names.end();
}

}  // namespace

double VideoTextures::Clock::withinClip(double seconds) const {
  return duration > 0 ? std::fmod(PositiveOr0(seconds), duration) : PositiveOr0(seconds);
}

const VideoTextures::Clock* VideoTextures::FirstClockOf(std::string_view layer) const {
  const auto* const textures = Find(layerVideoTextures_, layer);
  return textures ? Find(videoTexturePlayback_, textures->front()) : nullptr;
}

template <class Change>
bool VideoTextures::ChangeClocksOf(std::string_view layer, Change change) {
  const auto* const textures = Find(layerVideoTextures_, layer);
  if (!textures) return false;
  for (const std::string& texture : *textures) change(videoTexturePlayback_[texture]);
  return true;
}

void VideoTextures::RegisterNodeVideoTexture(std::string layer, std::string texture) {
  if (layer.empty() || texture.empty()) return;
  videoTexturePlayback_.try_emplace(texture);
  auto& textures = layerVideoTextures_[std::move(layer)];
  if (!Lists(textures, texture)) textures.push_back(std::move(texture));
}

bool VideoTextures::NodeHasVideoTexture(std::string_view layer) const { return layerVideoTextures_.contains(layer); }

bool VideoTextures::PlayNodeVideoTexture(std::string_view layer) {
  return ChangeClocksOf(layer, [](Clock& clock) {
    clock.paused = false;
    if (std::exchange(clock.ended, false)) clock.time = 0;
  });
}

bool VideoTextures::PauseNodeVideoTexture(std::string_view layer) {
  return ChangeClocksOf(layer, [](Clock& clock) { clock.paused = true; });
}

bool VideoTextures::NodeVideoTextureIsPlaying(std::string_view layer) const {
  const Clock* const clock = FirstClockOf(layer);
  return clock && !clock->paused && !clock->ended;
}

bool VideoTextures::NodeVideoTextureLoop(std::string_view layer) const {
  const Clock* const clock = FirstClockOf(layer);
  return !clock || clock->loop;
}

bool VideoTextures::SetNodeVideoTextureLoop(std::string_view layer, bool loop) {
  return ChangeClocksOf(layer, [loop](Clock& clock) {
    clock.loop = loop;
    if (loop) clock.ended = false;
    if (!loop) clock.time = clock.withinClip(clock.time);  // the pass that is playing is the last
  });
}

double VideoTextures::NodeVideoTextureCurrentTime(std::string_view layer) const {
  const Clock* const clock = FirstClockOf(layer);
  return clock ? clock->withinClip(clock->time) : 0;
}

bool VideoTextures::SetNodeVideoTextureCurrentTime(std::string_view layer, double seconds) {
  return ChangeClocksOf(layer, [seconds](Clock& clock) {
    clock.time = clock.withinClip(seconds);
    clock.ended = false;
  });
}

float VideoTextures::NodeVideoTextureRate(std::string_view layer) const {
  const Clock* const clock = FirstClockOf(layer);
  return clock ? clock->rate : 1;
}

bool VideoTextures::SetNodeVideoTextureRate(std::string_view layer, float rate) {
  return ChangeClocksOf(layer, [rate](Clock& clock) { clock.rate = PositiveOr0(rate); });
}

double VideoTextures::NodeVideoTextureDuration(std::string_view layer) const {
  const Clock* const clock = FirstClockOf(layer);
  return clock ? clock->duration : 0;
}

double VideoTextures::SetVideoTextureDuration(std::string_view texture, double seconds) {
  if (texture.empty() || PositiveOr0(seconds) == 0) return seconds;
  Clock& clock = videoTexturePlayback_[std::string(texture)];
  clock.duration = seconds;
  return clock.time = clock.withinClip(clock.time);
}

VideoPlaybackState VideoTextures::ResolveVideoPlaybackState(std::string_view texture, double sceneTime) const {
  const Clock* const clock = Find(videoTexturePlayback_, texture);
  return clock ? VideoPlaybackState{clock->paused, clock->rate, clock->time} : VideoPlaybackState{.time = sceneTime};
}

void VideoTextures::AdvanceClocks(double dt) {
  for (auto& [texture, clock] : videoTexturePlayback_) {
    const double step = clock.rate * dt;
    if (clock.paused || clock.ended || !(step > 0)) continue;
    clock.time += step;
    if (clock.loop || clock.duration <= 0 || clock.time < clock.duration) continue;
    clock.time = std::max(clock.duration - kBeforeTheEnd, 0.0);
    clock.ended = true;
    endedVideoTextures_.push_back(texture);
  }
}

bool VideoTextures::AnyPlays() const {
  return std::ranges::any_of(videoTexturePlayback_,
                             [](const auto& entry) { return !entry.second.paused && entry.second.rate > 0; });
}

void VideoTextures::DispatchVideoEndedEvents() {
  const std::vector<std::string> ended = std::exchange(endedVideoTextures_, {});
  if (ended.empty() || !context_.scripts->HasScripts()) return;
  // Gathered first: a script that is told may destroy layers.
  std::vector<std::string> layers;
  for (const auto& [layer, textures] : layerVideoTextures_) {
    if (std::ranges::find_first_of(textures, ended) != textures.end()) layers.push_back(layer);
  }
  std::ranges::sort(layers);
  for (const std::string& layer : layers)
    context_.scriptEngine()->NotifyVideoEnded(context_.input->hostContext(), layer);
}

void VideoTextures::ForgetLayer(std::string_view layer) {
  const auto found = layerVideoTextures_.find(layer);
  if (found == layerVideoTextures_.end()) return;
  const auto forgotten = layerVideoTextures_.extract(found);
  for (const std::string& texture : forgotten.mapped()) {
    const auto shows = [&](const auto& other) { return Lists(other.second, texture); };
    if (std::ranges::none_of(layerVideoTextures_, shows)) videoTexturePlayback_.erase(texture);
  }
}

void VideoTextures::SaveLayer(std::string_view layer, LayerRestorers& restorers) {
  SaveRecord(layerVideoTextures_, layer, restorers);
}

}  // namespace zadaradud
