// The playbacks that the context advances in every frame.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "Runtime/Settings/ScalarAnimation.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class SceneRuntimeContext;

class SettingClocks {
 public:
  using Playback = std::shared_ptr<ScalarAnimationPlayback>;

  explicit SettingClocks(SceneRuntimeContext& context) : context_(context) {}

  // Under the layer's name, for scripts to find. A named curve that the layer has already keeps its playback.
  Playback RegisterScalarAnimation(std::string_view name, ScalarAnimation curve);
  // For the script of a setting to play. Null in a scene without scripts, which it would only keep awake.
  Playback RegisterSettingClock(ScalarAnimation curve);
  // Gives the key by which a script finds the playback; empty for null.
  std::string RegisterSettingAnimation(Playback playback);

  // Not owned; null for none.
  ScalarAnimationPlayback* FindSettingAnimation(std::string_view key) const;
  ScalarAnimationPlayback* FindScalarAnimation(std::string_view layer, std::string_view name) const;
  ScalarAnimationPlayback* FindAnimationByName(std::string_view name) const;

  // For the keys of settings and effects; no number comes twice.
  std::uint64_t NextKeyNumber() { return nextKeyNumber_++; }

  void AdvanceClocks(double dt);
  // For bindings that hold a playback themselves: one that is registered here as well moves once per frame all the
  // same.
  void AdvanceUnlessRegistered(ScalarAnimationPlayback& playback, double dt) const;
  static bool Runs(const ScalarAnimationPlayback& playback);
  bool AnyRuns() const;
  void DispatchPendingAnimationEvents();

  // Of a destroyed layer: those under its name, and those that were registered for that owner of live values.
  void ForgetAnimations(std::string_view layer, std::uint64_t owner);

  // For LayerRegistration.
  std::size_t AnimationCount() const { return scalarAnimations_.size(); }
  void TrimAnimations(std::size_t count);

 private:
  struct NamedPlayback {
    std::string name;  // of the layer, or a key made up for it
    Playback playback;
    std::uint64_t owner;
  };

  SceneRuntimeContext& context_;
  std::vector<NamedPlayback> scalarAnimations_;  // in the order of registration
  std::unordered_set<const ScalarAnimationPlayback*> registered_;
  StringMap<NamedPlayback> settingAnimations_;
  std::uint64_t nextKeyNumber_ = 1;
};

}  // namespace zadaradud
