// The playbacks that the context advances in every frame.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "Runtime/ScalarAnimation.h"

namespace zadaradud {

class SceneRuntimeContext;

class SettingClocks {
 public:
  using Playback = std::shared_ptr<ScalarAnimationPlayback>;

  explicit SettingClocks(SceneRuntimeContext& context) : context_(context) {}

  // Under the layer's name, for scripts to find. A named curve that the layer has already keeps its playback.
  Playback RegisterScalarAnimation(std::string_view name, ScalarAnimation curve);
  Playback RegisterSettingClock(ScalarAnimation curve);
  // Gives the key by which a script finds the playback; empty for null.
  std::string RegisterSettingAnimation(Playback playback);

  // Not owned; null for none.
  ScalarAnimationPlayback* FindSettingAnimation(std::string_view key) const;
  ScalarAnimationPlayback* FindScalarAnimation(std::string_view layer, std::string_view name) const;
  ScalarAnimationPlayback* FindAnimationByName(std::string_view name) const;

  void AdvanceClocks(double dt);
  void DispatchPendingAnimationEvents();

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
