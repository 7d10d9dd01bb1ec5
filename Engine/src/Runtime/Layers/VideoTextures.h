// The videos that layers show: where each one stands. Layers that show the same video share its clock.
// Scripts steer a layer's videos together, and are told of the first. A layer without videos answers false.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Runtime/Layers/LayerRestorers.h"

namespace zadaradud {

class SceneRuntimeContext;

struct VideoPlaybackState {
  bool paused = false;
  float rate = 1;
  double time = 0;  // seconds; runs on past the end of a clip that loops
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
  struct VideoTexturePlaybackBinding {
    double duration = 0;  // 0 until the renderer has opened the clip
    double time = 0;
    float rate = 1;
    bool paused = false, loop = true, ended = false;

    double withinClip(double seconds) const;
  };
  using Clock = VideoTexturePlaybackBinding;

  const Clock* FirstClockOf(std::string_view layer) const;
  template <class Change>
  bool ChangeClocksOf(std::string_view layer, Change change);

  SceneRuntimeContext& context_;
  StringMap<std::vector<std::string>> layerVideoTextures_;  // no list is empty
  StringMap<Clock> videoTexturePlayback_;
  std::vector<std::string> endedVideoTextures_;
};

}  // namespace zadaradud
