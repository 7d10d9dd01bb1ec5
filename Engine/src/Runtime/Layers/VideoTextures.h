// The videos that layers show: where each one stands. Layers that show the same video share its clock.
//
// Not built yet: what others call already does nothing, and the rest is only declared.
#pragma once

#include <string>
#include <string_view>

#include "Runtime/Layers/LayerRestorers.h"

namespace zadaradud {

class SceneRuntimeContext;

struct VideoPlaybackState {
  bool paused = false;
  float rate = 1;
  double time = 0;  // seconds
};

class VideoTextures {
 public:
  explicit VideoTextures(SceneRuntimeContext& context) : context_(context) {}

  void RegisterNodeVideoTexture(std::string layer, std::string texture);
  bool NodeHasVideoTexture(std::string_view layer) const;
  bool PlayNodeVideoTexture(std::string_view layer);
  bool PauseNodeVideoTexture(std::string_view layer);
  bool NodeVideoTextureIsPlaying(std::string_view layer) const;
  bool NodeVideoTextureLoop(std::string_view layer) const;
  bool SetNodeVideoTextureLoop(std::string_view layer, bool loop);
  double NodeVideoTextureCurrentTime(std::string_view layer) const;
  bool SetNodeVideoTextureCurrentTime(std::string_view layer, double seconds);
  float NodeVideoTextureRate(std::string_view layer) const;
  bool SetNodeVideoTextureRate(std::string_view layer, float rate);
  double NodeVideoTextureDuration(std::string_view layer) const;

  // For the renderer, by texture. A texture that is not known plays at the time given.
  double SetVideoTextureDuration(std::string_view texture, double seconds);
  VideoPlaybackState ResolveVideoPlaybackState(std::string_view texture, double sceneTime) const;

  void AdvanceClocks(double dt);
  bool AnyPlays() const;
  void DispatchVideoEndedEvents();

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
