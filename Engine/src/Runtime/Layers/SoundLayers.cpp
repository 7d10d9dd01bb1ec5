#include "Runtime/Layers/SoundLayers.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "Audio/WPSoundStream.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

template <class... Values>
bool Call(const std::shared_ptr<WPSoundStream>& stream, void (WPSoundStream::*verb)(Values...), Values... values) {
  if (stream) ((*stream).*verb)(values...);
  return stream != nullptr;
}

float* NumberOf(WPSoundStream& stream, std::string_view member) {
  return member == "attenuation" ? &stream.attenuation : member == "mindistance" ? &stream.minDistance : nullptr;
}

bool* FlagOf(WPSoundStream& stream, std::string_view member) {
  if (member == "startsilent") return &stream.startSilent;
  if (member == "muteineditor") return &stream.muteInEditor;
  return member == "spatialization" ? &stream.spatialization : nullptr;
}

}  // namespace

void SoundLayers::RegisterSoundLayer(std::string name, std::shared_ptr<WPSoundStream> stream) {
  if (name.empty() || !stream) return;
  stream->SetShown(false);
  layers_[std::move(name)] = stream;
}

void SoundLayers::FollowVisibility() {
  for (const auto& [name, stream] : layers_) {
    const SceneNode* const node = context_.nodes->FindNode(name);
    Call(stream.lock(), &WPSoundStream::SetShown, !node || node->VisibleInTree());
  }
}

std::shared_ptr<WPSoundStream> SoundLayers::Stream(std::string_view name) const {
  const std::weak_ptr<WPSoundStream>* const stream = Find(layers_, name);
  return stream ? stream->lock() : nullptr;
}

bool SoundLayers::HasSoundLayer(std::string_view name) const { return Stream(name) != nullptr; }

bool SoundLayers::HasStream() const {
  return std::ranges::any_of(layers_, [](const auto& layer) { return !layer.second.expired(); });
}

bool SoundLayers::PlaySoundLayer(std::string_view name) { return Call(Stream(name), &WPSoundStream::Play); }
bool SoundLayers::PauseSoundLayer(std::string_view name) { return Call(Stream(name), &WPSoundStream::Pause); }
bool SoundLayers::StopSoundLayer(std::string_view name) { return Call(Stream(name), &WPSoundStream::Stop); }

bool SoundLayers::SoundLayerPlaying(std::string_view name) const {
  const auto stream = Stream(name);
  return stream && stream->IsPlaying();
}

float SoundLayers::SoundLayerVolume(std::string_view name) const {
  const auto stream = Stream(name);
  return stream ? stream->Volume() : 0;
}

bool SoundLayers::SetSoundLayerVolume(std::string_view name, float volume) {
  return Call(Stream(name), &WPSoundStream::SetVolume, volume);
}

bool SoundLayers::SoundLayerMuted(std::string_view name) const {
  const auto stream = Stream(name);
  return stream && stream->Muted();
}

bool SoundLayers::SetSoundLayerMuted(std::string_view name, bool muted) {
  return Call(Stream(name), &WPSoundStream::SetMuted, muted);
}

std::optional<double> SoundLayers::SoundLayerMember(std::string_view name, std::string_view member) const {
  const auto stream = Stream(name);
  if (!stream) return std::nullopt;
  if (member == "mintime") return stream->MinTime();
  if (member == "maxtime") return stream->MaxTime();
  if (const float* number = NumberOf(*stream, member)) return *number;
  if (const bool* flag = FlagOf(*stream, member)) return *flag;
  return std::nullopt;
}

bool SoundLayers::SetSoundLayerMember(std::string_view name, std::string_view member, double value) {
  const auto stream = Stream(name);
  if (!stream || !std::isfinite(value)) return stream != nullptr;
  constexpr double kLargest = std::numeric_limits<float>::max();
  const auto single = static_cast<float>(std::clamp(value, -kLargest, kLargest));
  if (member == "mintime")
    stream->SetMinTime(single);
  else if (member == "maxtime")
    stream->SetMaxTime(single);
  else if (float* number = NumberOf(*stream, member))
    *number = single;
  else if (bool* flag = FlagOf(*stream, member))
    *flag = value != 0;
  else
    return false;
  return true;
}

std::optional<std::string> SoundLayers::SoundLayerPlaybackMode(std::string_view name) const {
  const auto stream = Stream(name);
  return stream ? std::optional(stream->playbackModeWord) : std::nullopt;
}

bool SoundLayers::SetSoundLayerPlaybackMode(std::string_view name, std::string mode) {
  const auto stream = Stream(name);
  if (!stream) return false;
  stream->SetPlaybackMode(ParseSoundPlaybackMode(mode));
  stream->playbackModeWord = std::move(mode);
  return true;
}

void SoundLayers::ForgetLayer(std::string_view layer) { Erase(layers_, layer); }

void SoundLayers::SaveLayer(std::string_view layer, LayerRestorers& restorers) {
  SaveRecord(layers_, layer, restorers);
}

}  // namespace zadaradud
