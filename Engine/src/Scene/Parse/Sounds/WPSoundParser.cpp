#include "Scene/Parse/Sounds/WPSoundParser.h"

#include <memory>
#include <utility>

#include "Audio/Playlist.h"
#include "Audio/SoundManager.h"
#include "Audio/WPSoundStream.h"
#include "Fs/VFS.h"
#include "Runtime/Layers/SoundLayers.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/BindMember.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Parse/wpscene/WPSoundObject.h"

namespace zadaradud {
namespace {

using wpscene::WPSoundObject;

std::unique_ptr<sound::Playlist> OpenFiles(const WPSoundObject& object, const fs::VFS& vfs) {
  auto playlist = std::make_unique<sound::Playlist>();
  for (const std::string& path : object.sounds)
    if (auto file = vfs.Open("/assets/" + path)) playlist->add(path, std::move(file));
  return playlist;
}

void ApplySettings(const WPSoundObject& object, WPSoundStream& stream) {
  stream.SetVolume(object.volume);
  stream.SetMuted(object.muted);
  stream.SetMinTime(object.mintime);
  stream.SetMaxTime(object.maxtime);
  stream.SetPlaybackMode(ParseSoundPlaybackMode(object.playbackmode));
  stream.playbackModeWord = object.playbackmode;
  stream.attenuation = object.attenuation;
  stream.minDistance = object.mindistance;
  stream.startSilent = object.startsilent;
  stream.muteInEditor = object.muteineditor;
  stream.spatialization = object.spatialization;
}

}  // namespace

void WPSoundParser::Parse(const WPSoundObject& object, fs::VFS& vfs, audio::SoundManager& manager,
                          SceneRuntimeContext* runtime, const std::string& layerName) {
  std::unique_ptr<sound::Playlist> playlist = OpenFiles(object, vfs);
  if (playlist->empty()) return;
  const auto stream = std::make_shared<WPSoundStream>(std::move(playlist));
  ApplySettings(object, *stream);
  if (!object.startsilent) stream->Play();
  if (runtime) {
    runtime->sounds->RegisterSoundLayer(layerName, stream);
    const auto follow = [weak = std::weak_ptr(stream)](float volume) {
      if (const auto alive = weak.lock()) alive->SetVolume(volume);
    };
    BindMember<float>(*runtime, wpscene::Member(object.fieldBindings, "volume"), {layerName}, follow,
                      Keyframes::Played);
  }
  manager.Mount(stream);
}

}  // namespace zadaradud
