// The playbacks that the context advances in every frame.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Runtime/Settings/ScalarAnimation.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class KeyframedValue;
class SceneRuntimeContext;

class SettingClocks {
 public:
  using Playback = std::shared_ptr<ScalarAnimationPlayback>;

  explicit SettingClocks(SceneRuntimeContext& context) : context_(context) {}

  // Under the layer's name, for scripts to find. A named curve that the layer has already keeps its playback, which
  // holds only the first of them: who follows it reads its own curve at the playback's frame.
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
  void ApplyKeyframes();  // after the scripts, which may have played them, and may have written what they move
  static bool Runs(const ScalarAnimationPlayback& playback);
  bool AnyRuns() const;
  void DispatchPendingAnimationEvents();

  // For the values, which leave before they go.
  void RegisterKeyframedValue(KeyframedValue& value) { keyframedValues_.push_back(&value); }
  void ForgetKeyframedValue(KeyframedValue& value) { std::erase(keyframedValues_, &value); }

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
  std::vector<KeyframedValue*> keyframedValues_;
  StringMap<NamedPlayback> settingAnimations_;
  std::uint64_t nextKeyNumber_ = 1;
};

}  // namespace zadaradud
