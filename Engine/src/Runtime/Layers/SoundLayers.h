// The scene's sounds by layer name. The streams belong to the sound manager and are held weakly.
// Getters of a missing layer give a neutral value, setters false.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "Runtime/Layers/LayerRestorers.h"

namespace zadaradud {

class SceneRuntimeContext;
class WPSoundStream;

class SoundLayers {
 public:
  explicit SoundLayers(SceneRuntimeContext& context) : context_(context) {}

  // Silent until FollowVisibility has asked whether the layer shows.
  void RegisterSoundLayer(std::string name, std::shared_ptr<WPSoundStream> stream);
  void FollowVisibility();  // once all layers are there, and in every frame after what shows and hides them

  bool HasSoundLayer(std::string_view name) const;
  bool HasStream() const;  // of any layer
  bool PlaySoundLayer(std::string_view name);
  bool PauseSoundLayer(std::string_view name);
  bool StopSoundLayer(std::string_view name);
  bool SoundLayerPlaying(std::string_view name) const;
  float SoundLayerVolume(std::string_view name) const;
  bool SetSoundLayerVolume(std::string_view name, float volume);
  bool SoundLayerMuted(std::string_view name) const;
  bool SetSoundLayerMuted(std::string_view name, bool muted);
  std::optional<double> SoundLayerMember(std::string_view name, std::string_view member) const;
  bool SetSoundLayerMember(std::string_view name, std::string_view member, double value);
  std::optional<std::string> SoundLayerPlaybackMode(std::string_view name) const;
  bool SetSoundLayerPlaybackMode(std::string_view name, std::string mode);

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);

 private:
  std::shared_ptr<WPSoundStream> Stream(std::string_view name) const;

  SceneRuntimeContext& context_;
  StringMap<std::weak_ptr<WPSoundStream>> layers_;
};

}  // namespace zadaradud
